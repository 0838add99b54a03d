/*
 * Turns a project type into the translation keys for its topic and description fields; callers
 * still have to translate them. Every function reads the same table, and placeholder keys are
 * built from the label keys, so renaming a label key there also moves its placeholder.
 */
import type { ProjectType } from '../project';

/** The same two fields mean something else for each type. The demo plays in the empty description. */
const FIELD_TEXTS: Record<ProjectType, { topic: string; description: string; demo?: string }> = {
  general: {
    topic: 'createProject.title',
    description: 'createProject.content',
    demo: 'createProject.generalDemo',
  },
  science: {
    topic: 'createProject.title',
    description: 'createProject.content',
    demo: 'createProject.scienceDemo',
  },
  'info-feed': {
    topic: 'createProject.infoFeed.productName',
    description: 'createProject.infoFeed.sellingPoint',
    demo: 'createProject.infoFeed.sellingPointDemo',
  },
  'talking-head': {
    topic: 'createProject.talkingHead.theme',
    description: 'createProject.talkingHead.direction',
    demo: 'createProject.talkingHead.directionDemo',
  },
  tvc: {
    topic: 'createProject.tvc.brandName',
    description: 'createProject.tvc.smp',
    demo: 'createProject.tvc.smpDemo',
  },
  'viral-replicate': {
    topic: 'createProject.viralReplicate.newTopic',
    description: 'createProject.viralReplicate.newTopicDesc',
  },
  'short-drama': { topic: 'createProject.title', description: 'createProject.content' },
};

export function topicLabelKey(type: ProjectType): string {
  return FIELD_TEXTS[type].topic;
}

/**
 * For "tvc" this gives "createProject.tvc.brandNamePlaceholder", a key that stands nowhere in the
 * table and so is not found by searching for it.
 */
export function topicPlaceholderKey(type: ProjectType): string {
  return `${topicLabelKey(type)}Placeholder`;
}

export function descriptionLabelKey(type: ProjectType): string {
  return FIELD_TEXTS[type].description;
}

/**
 * Types that share a label share the placeholder too: "general", "science" and "short-drama" all
 * get "createProject.contentPlaceholder".
 */
export function descriptionPlaceholderKey(type: ProjectType): string {
  return `${descriptionLabelKey(type)}Placeholder`;
}

/**
 * Undefined for "viral-replicate" and "short-drama", which have no demo.
 */
export function descriptionDemoKey(type: ProjectType): string | undefined {
  return FIELD_TEXTS[type].demo;
}
