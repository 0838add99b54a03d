import { baseNameOf } from '../paths';
import { isSeriesWorkspace, type SeriesFields } from '../series';

/** The steps of planning in their order; each is the key under which its sub-agent is delegated. */
export const PLAN_PRIMITIVES = [
  'researcher',
  'viralWriter',
  'storyboardMaster',
  'promptMaster',
  'assetGraphBuilder',
] as const;
export type PlanPrimitiveId = (typeof PLAN_PRIMITIVES)[number];

/** The one file each planning step produces. */
export const PLAN_FILE_PRIMITIVES = {
  'research.md': 'researcher',
  'script.md': 'viralWriter',
  'storyboard.md': 'storyboardMaster',
  'assets-prompts.md': 'promptMaster',
  'canvas.json': 'assetGraphBuilder',
} as const satisfies Record<string, PlanPrimitiveId>;
export type PlanFileName = keyof typeof PLAN_FILE_PRIMITIVES;

/** Kept once per episode in a series; research.md is shared by all. */
export const EPISODE_PLAN_FILES = ['script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json'] as const;
export const EPISODE_PLAN_FILE_SET: ReadonlySet<string> = new Set(EPISODE_PLAN_FILES);

/** Finds the heading of a version section that older plan documents hold: "## 1. VERSION_001". */
export const VERSION_HEADING_PATTERN = /^#{2,3}[^\S\n]+(?:\d+\.[^\S\n]*)?(VERSION_\d{3})\b/im;

export function isPlanPrimitive(key: unknown): key is PlanPrimitiveId {
  return PLAN_PRIMITIVES.includes(key as PlanPrimitiveId);
}

export function isMarkdownPlanPrimitive(key: unknown): key is Exclude<PlanPrimitiveId, 'assetGraphBuilder'> {
  return isPlanPrimitive(key) && key !== 'assetGraphBuilder';
}

export function getPlanMarkdownFileName(key: string): PlanFileName | undefined {
  if (!isMarkdownPlanPrimitive(key)) return undefined;
  return (Object.keys(PLAN_FILE_PRIMITIVES) as PlanFileName[]).find(
    (name) => PLAN_FILE_PRIMITIVES[name] === key,
  );
}

export function isPlanMarkdownPath(path: string): boolean {
  const name = baseNameOf(path);
  return name.endsWith('.md') && Object.hasOwn(PLAN_FILE_PRIMITIVES, name);
}

/** How far the planning of an episode is: which of its plan files are finished. */
export interface EpisodePlanProgress {
  completed: number;
  total: number;
  files: Record<(typeof EPISODE_PLAN_FILES)[number], boolean>;
}

export function summarizePlanFileStatus(done: Record<string, unknown>): EpisodePlanProgress {
  const files = Object.fromEntries(EPISODE_PLAN_FILES.map((name) => [name, done[name] === true]));
  return {
    completed: Object.values(files).filter(Boolean).length,
    total: EPISODE_PLAN_FILES.length,
    files: files as EpisodePlanProgress['files'],
  };
}

/** The episode a project path lies in: "episodes/ep-002/script.md" is in ep-002. */
export function episodeIdFromPath(path: string): string | undefined {
  return /(?:^|\/)episodes\/(ep-\d{3})(?:\/|$)/.exec(path)?.[1];
}

/** The files that planning must leave, in its order; they are the same for every type of project. */
export function getPlanFilesForProject(
  _projectType: string | undefined,
  { isSeries }: { isSeries: boolean },
): readonly PlanFileName[] {
  return isSeries ? EPISODE_PLAN_FILES : ['research.md', ...EPISODE_PLAN_FILES];
}

export function isSeriesPlanProject(project: SeriesFields | null | undefined): boolean {
  return !!project && isSeriesWorkspace(project);
}
