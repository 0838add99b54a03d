import { z } from 'zod';
import {
  parseVisualSpec,
  type VisualSpec,
  type VisualSpecPatch,
  visualSpecSchema,
} from '../../../common/visual-spec';
import { patchVisualSpec, useProjectStore } from '../../stores';
import type { TextSource } from '../documents/TextSource';
import { fileSource } from '../documents/TextSource';

/** While it is written, an anchor may be empty. */
const draftSchema = visualSpecSchema.extend({ promptAnchor: z.string() });

export function readVisualSpecDraft(text: string): VisualSpec {
  return draftSchema.parse(JSON.parse(text));
}

export function writeVisualSpecText(spec: VisualSpec): string {
  return `${JSON.stringify(spec, null, 2)}\n`;
}

/** What a user may change; fails with a text that is no valid spec. */
export function visualSpecPatchFromText(text: string): VisualSpecPatch {
  const { aspectRatio, style, promptAnchor, notes } = parseVisualSpec(JSON.parse(text));
  return { aspectRatio, style, promptAnchor, notes };
}

/** The spec as a text to edit. It is kept by patches, which count its revisions; nobody writes its file. */
export function visualSpecSource(projectId: string, path: string): TextSource {
  return {
    ...fileSource({ projectId, path }),
    async write(text) {
      const spec = await patchVisualSpec(projectId, visualSpecPatchFromText(text));
      useProjectStore.getState().setVisualSpec(spec);
      return writeVisualSpecText(spec);
    },
  };
}
