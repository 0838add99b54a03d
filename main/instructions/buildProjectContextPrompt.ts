/*
 * Turns a project record into the text that tells agents what they are working on.
 * getProjectContextFields picks the relevant fields from the record; a caller adds id, folder,
 * visual spec, persona and mode to form a ProjectContext, which buildProjectContextPrompt renders.
 * The description of the project itself comes from describeProject, which can also be used alone
 * and leaves special cases to small line builders. These return lists, so a part that does not
 * apply adds no line.
 */
import { shortDramaPlatformLabelKey } from '../../common/createProject';
import {
  normalizePublishPlatforms,
  type PipelineKind,
  type ProjectRecord,
  type ProjectType,
} from '../../common/project';
import type { ShortDramaProfile } from '../../common/series';
import { translate } from '../../common/text';
import {
  type AspectRatio,
  formatVisualSpecPrompt,
  resolveProjectAspectRatio,
  resolveVideoSize,
  type VisualSpec,
} from '../../common/visualSpec';
import { WORKSPACE_TOOL_IDS } from '../../platform/agents';
import { AUTO_APPROVE_MODE_INSTRUCTIONS, CONFIRMATION_MODE_INSTRUCTIONS } from './modeInstructions';

/** How the agents read a project type. */
export const PROJECT_TYPE_LABELS: Record<ProjectType, { label: string; description: string }> = {
  'info-feed': { label: '信息流', description: '商品种草、广告转化' },
  'talking-head': { label: '口播', description: '人物出镜、主题口播' },
  science: { label: '科普类', description: '知识讲解、科普内容' },
  general: { label: '通用', description: '自由创作、不限形式' },
  tvc: { label: 'TVC 广告', description: '品牌电视广告、形象片、产品英雄片' },
  'viral-replicate': { label: '爆款复刻', description: '参考爆款结构，迁移到新主题' },
  'short-drama': { label: '短剧', description: '竖屏连载短剧，全剧共享角色与分集制作' },
};

/**
 * A missing or empty type counts as general. Unknown types pass through unchanged; describeProject
 * deals with them.
 */
export function projectTypeOrDefault(projectType?: ProjectType): ProjectType {
  return projectType || 'general';
}

/** The advertisement brief of a "tvc" project, as its agents get it. */
export interface TvcBrief {
  goal?: string;
  duration?: string;
  aspectRatio?: string;
  tone?: string;
  slogan?: string;
  audience?: string;
  compliance?: string[];
}

/** Nothing for a project that is no advertisement. */
export function buildTvcBrief(project: ProjectRecord): TvcBrief | undefined {
  if (project.projectType !== 'tvc') return undefined;
  // A custom tone is replaced by the user's own words, or stays "custom" if there are none. The
  // aspect ratio is the resolved one, the same that getProjectContextFields gives for the project.
  return {
    goal: project.tvcGoal,
    duration: project.tvcDuration,
    aspectRatio: resolveProjectAspectRatio(project),
    tone: project.tvcTone === 'custom' ? project.tvcCustomTone || 'custom' : project.tvcTone,
    slogan: project.tvcSlogan,
    audience: project.tvcAudience,
    compliance: project.tvcCompliance,
  };
}

export interface ProjectContextFields {
  projectTopic?: string;
  /** What the user has said of it when it was created. */
  projectDescription?: string;
  projectType?: ProjectType;
  pipelineKind?: PipelineKind;
  publishPlatform?: string[];
  aspectRatio?: AspectRatio;
  tvcBrief?: TvcBrief;
  shortDramaProfile?: ShortDramaProfile;
}

/**
 * The fallback topic serves both a missing record and a record without a topic.
 */
export function getProjectContextFields(
  project: ProjectRecord | null | undefined,
  fallbackTopic?: string,
): ProjectContextFields {
  // With no record, the topic is all there is; describeProject then speaks of a general project.
  if (!project) return { projectTopic: fallbackTopic };
  const { shortDramaProfile } = project;
  // Without a sentence about its story a drama has its title there.
  const logline = shortDramaProfile?.logline?.trim();
  // The description is the user's text, else the logline if it says more than the topic. With
  // topic "Tea" and logline "A cook finds a letter" the logline is used; if both are the same, the
  // field is undefined and its line disappears, because the topic is already in the prompt.
  return {
    projectTopic: project.topic || fallbackTopic,
    projectDescription:
      project.description?.trim() || (logline !== project.topic?.trim() && logline) || undefined,
    projectType: project.projectType,
    pipelineKind: project.pipelineKind,
    publishPlatform: project.publishPlatform,
    aspectRatio: resolveProjectAspectRatio(project),
    tvcBrief: buildTvcBrief(project),
    shortDramaProfile,
  };
}

export interface ProjectContext extends ProjectContextFields {
  projectId: string;
  projectRootDir?: string;
  /**
   * When set, it decides the frame: the project's own aspect ratio is then left out of the
   * description.
   */
  visualSpec?: VisualSpec;
  /** The active persona, as a finished text. */
  personaContext?: string;
  /**
   * Counts only when it is exactly true; left out, it means that the user confirms.
   */
  autoApprove?: boolean;
  /** The agent does one step by itself: how the user confirms what others make is no matter of his. */
  isOneStep?: boolean;
}

/** The system text that opens every agent run of a project. */
export function buildProjectContextPrompt(context: ProjectContext): string {
  const { projectId, projectRootDir, projectTopic, personaContext } = context;
  // Taken from the constants, so the prompt follows when a tool id changes.
  const { readFile, editFile, writeFile, listFiles } = WORKSPACE_TOOL_IDS;

  // Empty strings in the list become blank lines between sections. For an agent with one step, the
  // mode text goes together with its blank line, so no gap is left. The path rules come last and
  // name the project id, because the tools add the project folder themselves and a path that
  // repeats it would be wrong.
  return [
    '## Project Context',
    projectTopic
      ? `You are working on: **${projectTopic}**`
      : `You are working in project: \`${projectId}/\``,
    projectRootDir
      ? `Project directory (absolute): \`${projectRootDir}\``
      : `Project directory: \`${projectId}/\``,
    ...describeProject(context),
    ...(personaContext ? ['', personaContext] : []),
    '',
    ...(context.isOneStep
      ? []
      : [context.autoApprove === true ? AUTO_APPROVE_MODE_INSTRUCTIONS : CONFIRMATION_MODE_INSTRUCTIONS, '']),
    `CRITICAL — Workspace tools (${[readFile, editFile, writeFile, listFiles].join(', ')}) are scoped to this project automatically via projectId="${projectId}".`,
    'Use paths **relative to the project root only** — e.g. `topic.md`, `research.md`, `script.md`, `storyboard.md`, `visual-spec.json`, `canvas.json`, `assets/images/foo.jpg`.',
    `Do NOT prefix paths with "${projectId}/" or absolute paths; the system injects the project directory.`,
    `To list project files use ${listFiles} with relativePath "." (not "${projectId}/").`,
  ].join('\n');
}

/** What everybody who works on a project should know of it: type, frame, style, audience, brief. */
export function describeProject(context: Omit<ProjectContext, 'projectId'>): string[] {
  const { visualSpec, projectDescription, shortDramaProfile } = context;
  const given = projectTypeOrDefault(context.projectType);
  // A stored type without a label is described as general. Object.hasOwn ignores inherited names:
  // a type called "toString" would otherwise be found and have no label to print.
  const type = Object.hasOwn(PROJECT_TYPE_LABELS, given) ? given : 'general';
  // The order is part of the result, as tests compare neighbouring lines. An article gets a
  // product line in place of a video frame. The advertisement brief names its ratio only when no
  // visual spec does, and the description closes the list.
  return [
    `Project type: ${PROJECT_TYPE_LABELS[type].label} (\`${type}\`) — ${PROJECT_TYPE_LABELS[type].description}`,
    ...(context.pipelineKind === 'article' ? ['Product: 文章，不是视频'] : frameLines(context, type)),
    ...(type === 'info-feed' ? [platformLine(context.publishPlatform)] : []),
    ...(type === 'tvc' && context.tvcBrief ? tvcLines(context.tvcBrief, !visualSpec) : []),
    ...(type === 'viral-replicate'
      ? [
          'Reference structure brief: vudezi-brief.json（结构节奏）；完整拉片报告: vudezi-report.md；画风画幅见 visual-spec.json',
        ]
      : []),
    ...(type === 'short-drama' && shortDramaProfile ? dramaLines(shortDramaProfile) : []),
    ...(projectDescription ? [`Description by the user: ${projectDescription}`] : []),
  ];
}

function frameLines(
  { visualSpec, aspectRatio }: Omit<ProjectContext, 'projectId'>,
  type: ProjectType,
): string[] {
  // One entry, though the text of a spec can run over several lines.
  if (visualSpec) return [formatVisualSpecPrompt(visualSpec)];
  // An advertisement has its ratio in the brief, so a second line here would repeat it.
  if (!aspectRatio || type === 'tvc') return [];
  const { width, height, size } = resolveVideoSize('720p', aspectRatio);
  // Image size is written as one text, video as width and height, both worked out from the same
  // 720p frame.
  return [
    `Aspect ratio: \`${aspectRatio}\` (default for all new aiImage / aiVideo / digitalHuman canvas nodes; aiImage.size \`${size}\`; aiVideo/digitalHuman ${width}×${height})`,
  ];
}

function platformLine(publishPlatform: unknown): string {
  // Platforms are shown by their Chinese labels. If normalizing yields no list, labels stays
  // undefined, and the line asks the agent to confirm with the user.
  const labels = normalizePublishPlatforms(publishPlatform)?.map((id) =>
    translate('zh', `createProject.platforms.${id}`, id),
  );
  return `Publish platforms: ${labels?.join('、') ?? 'not set — confirm with user before dispatch'}`;
}

function dramaLines({ sourceMaterial, episodeDurationSec, platform }: ShortDramaProfile): string[] {
  // Parts that are missing are skipped one by one, and so is a length of 0. A profile with 60
  // seconds and nothing else gives the single line "Length of an episode: 60s".
  return [
    ...(episodeDurationSec ? [`Length of an episode: ${episodeDurationSec}s`] : []),
    ...(platform ? [`Platform: ${translate('zh', shortDramaPlatformLabelKey(platform), platform)}`] : []),
    ...(sourceMaterial
      ? [
          `Source material: kind=\`${sourceMaterial.kind}\` file=\`${sourceMaterial.fileName}\` path=\`${sourceMaterial.relativePath}\` chars=${sourceMaterial.charCount}`,
        ]
      : []),
  ];
}

function tvcLines(brief: TvcBrief, withAspectRatio: boolean): string[] {
  // Pairs of name and value keep the order of the brief fixed. The filter drops missing and empty
  // values; an empty compliance list joins to an empty text and goes as well.
  const facts = [
    ['Campaign goal', brief.goal],
    ['Duration', brief.duration],
    ['Aspect ratio', withAspectRatio ? brief.aspectRatio : undefined],
    ['Visual tone', brief.tone],
    ['Slogan', brief.slogan],
    ['Audience', brief.audience],
    ['Compliance', brief.compliance?.join('、')],
  ].filter(([, value]) => value);
  // The heading stands only above facts. A brief with a visual spec, a ratio of 1:1 and the slogan
  // "Drink" gives two lines, "TVC brief:" and "- Slogan: Drink".
  return facts.length === 0 ? [] : ['TVC brief:', ...facts.map(([name, value]) => `- ${name}: ${value}`)];
}
