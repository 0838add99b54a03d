import { z } from 'zod';
import { EDITING_BACKENDS } from '../../../common/pipeline';
import { findProjectType, type ProjectType } from '../../../common/project';

export const PROJECT_TYPE_LABEL_KEYS: Record<ProjectType, string> = {
  general: 'createProject.types.general',
  'talking-head': 'createProject.types.talkingHead',
  'info-feed': 'createProject.types.infoFeed',
  'viral-replicate': 'createProject.types.viralReplicate',
  'short-drama': 'createProject.types.shortDrama',
  science: 'createProject.types.science',
  tvc: 'createProject.types.tvc',
};

/** The types a project may be changed to later: a short drama is made as one. */
export const BASIC_INFO_PROJECT_TYPES = [
  'general',
  'info-feed',
  'talking-head',
  'science',
  'tvc',
  'viral-replicate',
] as const satisfies ProjectType[];

/** Also the ending of a project card's tone class. Older projects spell their type in other ways. */
export function projectTypeOrGeneral(type: ProjectType | undefined): ProjectType {
  return findProjectType(type) ?? type ?? 'general';
}

/** Nothing for a type that a newer version stored. */
export function getProjectTypeLabelKey(type: ProjectType | undefined): string | undefined {
  return PROJECT_TYPE_LABEL_KEYS[projectTypeOrGeneral(type)];
}

/** What the basic-information form of a project accepts. */
export const basicInfoProjectTypeSchema = z.enum(BASIC_INFO_PROJECT_TYPES);
export const editingBackendSchema = z.enum(EDITING_BACKENDS);
