import type { ProjectType } from '../../../common/project';

interface FieldTexts {
  /** Key of the topic's label; with "Placeholder" behind it, that of its placeholder. */
  topic: string;
  /** The same for the description; a short drama has none. */
  description?: string;
  /** An example that plays in the empty description. */
  demo?: string;
}

/** The same two fields mean something else for each type. */
export const FIELD_TEXTS: Record<ProjectType, FieldTexts> = {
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
  'short-drama': { topic: 'createProject.title' },
};
