/*
 * Defines the production stages once and derives from them an ordered list for each pipeline kind.
 * The lists are built when the module loads; the lookups below go through
 * getPipelineKindDefinition to the list of a kind and search it by step, stage or agent. A missing
 * or unknown kind therefore behaves as video everywhere. Position in the list also decides which
 * stages come after another, so order carries meaning. Stage objects and lists are shared between
 * callers and must be treated as read-only.
 */
import { ownValue } from '../json';
import type { PipelineKind } from '../project';
import type { AgentId } from './agentIds';

/**
 * The order is that of the work: stagesOf keeps it, and getDownstreamStageIds takes whatever
 * stands behind a stage. Moving an id changes which documents count as dependent on it.
 */
const STAGE_IDS = [
  'topic',
  'research',
  'script',
  'storyboard',
  'assets-prompts',
  'assets',
  'video-synthesis',
  'publish',
] as const;
export type StageId = (typeof STAGE_IDS)[number];

export interface PipelineStage {
  /**
   * The number in front is neither unique nor a position: "4-storyboard" and "4-prompts" share
   * one, as do "6-video-synthesis" and "6-publish". Compare the whole id.
   */
  stepId: string;
  /** Also the name of the stage's document, without ".md". */
  stageId: StageId;
  stepName: string;
  labelKey: string;
  icon: string;
  /**
   * True in every entry of STAGES; stagesOf turns it off for the stage that a kind hides.
   */
  showInPipeline: boolean;
  /** The first chat message that the window proposes, about the project's `topic`. */
  chatPromptKey: string;
  /**
   * Not unique in a pipeline: "viral-writer" has both the script and the publishing stage.
   */
  agentId: AgentId;
  /** Skills that are active when the stage's chat opens. */
  defaultSkillDocIds?: string[];
  outputConfig: {
    format: 'markdown' | 'research-report' | 'script' | 'asset-list';
    constraints: string[];
  };
}

export interface PipelineKindDefinition {
  kind: PipelineKind;
  labelKey: string;
  descriptionKey: string;
  stages: PipelineStage[];
}

/**
 * Used twice in getPipelineKindDefinition: for a kind that is not given and for one that is not
 * known.
 */
export const DEFAULT_PIPELINE_KIND: PipelineKind = 'video';

/**
 * Part of the constraints of every stage, so a new wording reaches all of them.
 */
const NO_INTERNALS = 'Do not include file paths, tool-call traces or results, or system information.';

/**
 * The type demands an entry for each stage id, but not that the `stageId` inside equals its key.
 * The two must agree, since lookups compare the field. The order of the entries here has no
 * effect.
 */
const STAGES: Record<StageId, PipelineStage> = {
  topic: {
    stepId: '1-topic',
    stageId: 'topic',
    stepName: 'Plan',
    labelKey: 'pipeline.stepPlan',
    icon: '◎',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.topic',
    agentId: 'orchestrator',
    outputConfig: {
      format: 'markdown',
      constraints: ['Output a concise topic description only.', NO_INTERNALS],
    },
  },
  research: {
    stepId: '2-research',
    stageId: 'research',
    stepName: 'Research',
    labelKey: 'pipeline.stepResearch',
    icon: '⊙',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.research',
    agentId: 'researcher',
    defaultSkillDocIds: [],
    outputConfig: {
      format: 'research-report',
      constraints: [
        'Output a structured report in pure Markdown.',
        'Use the sections: Overview, Key Insights, Target Audience, Competitive Analysis, Recommendations.',
        'Do not remark on the research process.',
        NO_INTERNALS,
      ],
    },
  },
  script: {
    stepId: '3-script',
    stageId: 'script',
    stepName: 'Script',
    labelKey: 'pipeline.stepScript',
    icon: '§',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.script',
    agentId: 'viral-writer',
    defaultSkillDocIds: [],
    outputConfig: {
      format: 'script',
      constraints: [
        'Output a Markdown script with: Hook（开头3秒钩子）, pain points, value proposition, CTA（行动号召） and the full spoken copy.',
        'Hook the viewer within the first three seconds.',
        'Write in a conversational short-video tone.',
        NO_INTERNALS,
      ],
    },
  },
  storyboard: {
    stepId: '4-storyboard',
    stageId: 'storyboard',
    stepName: 'Storyboard',
    labelKey: 'pipeline.stepStoryboard',
    icon: '⊞',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.storyboard',
    agentId: 'storyboard-master',
    defaultSkillDocIds: [],
    outputConfig: {
      format: 'markdown',
      constraints: [
        'Include the scene breakdown, key visuals, text overlays and timing notes.',
        NO_INTERNALS,
      ],
    },
  },
  'assets-prompts': {
    stepId: '4-prompts',
    stageId: 'assets-prompts',
    stepName: 'Prompt Master',
    labelKey: 'pipeline.stepPromptMaster',
    icon: '◈',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.assets-prompts',
    agentId: 'prompt-master',
    defaultSkillDocIds: ['prompt-master-skill'],
    outputConfig: {
      format: 'markdown',
      constraints: [
        "Output aiImage and aiVideo prompt entries bound to shots, following the storyboard's language.",
        'Do not touch storyboard.md or canvas.json.',
        NO_INTERNALS,
      ],
    },
  },
  assets: {
    stepId: '5-assets',
    stageId: 'assets',
    stepName: 'Asset Graph Builder',
    labelKey: 'pipeline.stepAssetGraphBuilder',
    icon: '◻',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.assets',
    agentId: 'asset-graph-builder',
    defaultSkillDocIds: ['react-flow-skill'],
    outputConfig: {
      format: 'asset-list',
      constraints: [
        'Output a Markdown table with the columns: Scene | TTS Script | Image Prompt | Duration | AssetType.',
        NO_INTERNALS,
      ],
    },
  },
  'video-synthesis': {
    stepId: '6-video-synthesis',
    stageId: 'video-synthesis',
    stepName: 'Assembly',
    labelKey: 'pipeline.stepAssembly',
    icon: '▸',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.video-synthesis',
    agentId: 'video-editor',
    defaultSkillDocIds: ['video-editing'],
    outputConfig: {
      format: 'markdown',
      constraints: [
        'Output an editing plan: shot order, transitions, notes on effects and audio sync points.',
        'Do not include task ids.',
        NO_INTERNALS,
      ],
    },
  },
  publish: {
    stepId: '6-publish',
    stageId: 'publish',
    stepName: 'Publish',
    labelKey: 'pipeline.stepPublish',
    icon: '⇧',
    showInPipeline: true,
    chatPromptKey: 'pipeline.chatPrompts.publish',
    agentId: 'viral-writer',
    outputConfig: {
      format: 'markdown',
      constraints: [
        'Output the final article with title, cover suggestion, summary, tags and body.',
        NO_INTERNALS,
      ],
    },
  },
};

/** The stages of a kind in order. The hidden one works like the others but is not in the pipeline bar. */
function stagesOf({ without, hidden }: { without?: StageId; hidden?: StageId } = {}): PipelineStage[] {
  // The hidden stage is a copy, because changing the shared object would hide it in every kind.
  // The other stages are the same objects in all lists. For an article, eight ids lose
  // "video-synthesis", which leaves seven stages, six of them shown.
  return STAGE_IDS.filter((id) => id !== without).map((id) =>
    id === hidden ? { ...STAGES[id], showInPipeline: false } : STAGES[id],
  );
}

/**
 * A new pipeline kind needs an entry here before this compiles.
 */
export const PIPELINE_KIND_DEFINITIONS: Record<PipelineKind, PipelineKindDefinition> = {
  video: {
    kind: 'video',
    labelKey: 'topicInput.pipelineVideo',
    descriptionKey: 'topicInput.pipelineVideoDesc',
    stages: stagesOf({ hidden: 'publish' }),
  },
  article: {
    kind: 'article',
    labelKey: 'topicInput.pipelineArticle',
    descriptionKey: 'topicInput.pipelineArticleDesc',
    stages: stagesOf({ without: 'video-synthesis', hidden: 'storyboard' }),
  },
  free: {
    kind: 'free',
    labelKey: 'topicInput.pipelineFree',
    descriptionKey: 'topicInput.pipelineFreeDesc',
    stages: stagesOf(),
  },
};

/** A kind that is missing or unknown is a video. */
export function getPipelineKindDefinition(kind: string = DEFAULT_PIPELINE_KIND): PipelineKindDefinition {
  // The default parameter covers only undefined. An empty or unknown text, even "constructor",
  // finds no own key and falls back to video.
  return ownValue(PIPELINE_KIND_DEFINITIONS, kind) ?? PIPELINE_KIND_DEFINITIONS[DEFAULT_PIPELINE_KIND];
}

/**
 * Hands out the stored array, not a copy: sorting or extending it in place would change the
 * pipeline for all later callers.
 */
export function getPipelineStages(kind?: string): PipelineStage[] {
  return getPipelineKindDefinition(kind).stages;
}

/**
 * The filter makes a new array, but the stages in it are still the shared ones.
 */
export function getShownPipelineStages(kind?: string): PipelineStage[] {
  return getPipelineStages(kind).filter((stage) => stage.showInPipeline);
}

/**
 * Finds nothing for a step that the kind lacks, such as "6-video-synthesis" of an article.
 */
export function findStageByStepId(stepId: string, kind?: string): PipelineStage | undefined {
  return getPipelineStages(kind).find((stage) => stage.stepId === stepId);
}

/**
 * Finds hidden stages as well. Without a kind it searches video, whose list holds every stage id.
 */
export function findStageByStageId(stageId: string, kind?: string): PipelineStage | undefined {
  return getPipelineStages(kind).find((stage) => stage.stageId === stageId);
}

/** The first stage of the agent: the viral writer's is the script, not the publishing copy. */
export function findStageByAgentId(agentId: string, kind?: string): PipelineStage | undefined {
  // The comparison is with canonical ids: "viral-writer" is found, "viralWriter" is not. Other
  // spellings must go through findAgentId or normalizeAgentId first.
  return getPipelineStages(kind).find((stage) => stage.agentId === agentId);
}

/** Any id that is no step id is given back, so a stage id maps to itself. */
export function stepIdToStageId(id: string, kind?: string): string {
  // A step that the kind lacks also comes back unchanged, so the result need not be a stage id;
  // hence the plain string type.
  return findStageByStepId(id, kind)?.stageId ?? id;
}

/**
 * Takes a stage id only; a step id such as "3-script" must go through stepIdToStageId first.
 */
export function getStageOutputConfig(
  stageId: string,
  kind?: string,
): PipelineStage['outputConfig'] | undefined {
  return findStageByStageId(stageId, kind)?.outputConfig;
}

/** The stages whose documents go stale with this one, hidden ones included. */
export function getDownstreamStageIds(id: string, kind?: string): StageId[] {
  const stages = getPipelineStages(kind);
  // Lets callers pass either sort of id: "4-prompts" becomes "assets-prompts", and
  // "assets-prompts" stays.
  const stageId = stepIdToStageId(id, kind);
  const at = stages.findIndex((stage) => stage.stageId === stageId);
  // Without the check, an unknown id at -1 would slice from 0 and make every stage dependent. For
  // "assets" of a video, at is 5 and the slice from 6 gives "video-synthesis" and "publish"; the
  // last stage gives an empty list.
  return at < 0 ? [] : stages.slice(at + 1).map((stage) => stage.stageId);
}

/**
 * Expects a stage id and does not check it: "script" gives "script.md", while a step id would give
 * the name of no stage's document.
 */
export function stageDocumentFileName(stageId: string): string {
  return `${stageId}.md`;
}
