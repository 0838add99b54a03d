/*
 * Lists the files that a new project has to receive, under names built from their role and their
 * own file name. The draft's type decides, so files picked for another type are passed over; a
 * type without media gives an empty list.
 */
import {
  brandLogoUploadName,
  hostPhotoUploadName,
  productImageUploadName,
  styleReferenceUploadName,
} from '../../../common/createProject';
import type { ProjectDraft } from './ProjectDraft';

export interface Upload {
  file: File;
  /** Its name in the project. */
  name: string;
}

/** The media that a new project starts with: only what was picked for its own type. */
export function listUploads(draft: ProjectDraft): Upload[] {
  switch (draft.projectType) {
    case 'info-feed':
      return numbered(draft.productFiles, productImageUploadName);
    case 'talking-head':
      return [
        ...single(draft.personPhoto, hostPhotoUploadName),
        ...single(draft.talkingHeadProductPhoto, (name) => productImageUploadName(1, name)),
      ];
    case 'tvc':
      return [
        ...numbered(draft.tvcProductFiles, productImageUploadName),
        ...single(draft.tvcLogoFile, brandLogoUploadName),
        ...numbered(draft.tvcStyleRefFiles, styleReferenceUploadName),
      ];
    default:
      return [];
  }
}

/**
 * Positions start at 1: the second file, at index 1, is named with 2.
 */
function numbered(files: File[], nameOf: (position: number, fileName: string) => string): Upload[] {
  return files.map((file, at) => ({ file, name: nameOf(at + 1, file.name) }));
}

/**
 * An empty list for no file lets the callers spread the result without a check.
 */
function single(file: File | undefined, nameOf: (fileName: string) => string): Upload[] {
  return file ? [{ file, name: nameOf(file.name) }] : [];
}
