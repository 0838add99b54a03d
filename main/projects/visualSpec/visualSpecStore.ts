import { type VudeziBrief, vudeziBriefAspectRatio } from '../../../common/breakdown';
import { parseJson } from '../../../common/json';
import {
  changeStageDocument,
  FRONTMATTER_PATTERN,
  parseFrontmatterYaml,
  parseStageDocument,
} from '../../../common/pipeline';
import { normalizeProjectType, type ProjectRecord, type ProjectType } from '../../../common/project';
import {
  type AspectRatio,
  buildFirstVisualSpec,
  defaultPromptAnchorForStyle,
  normalizeAspectRatio,
  parseVisualSpec,
  resolveProjectAspectRatio,
  VISUAL_SPEC_FILE_NAME,
  VISUAL_SPEC_PATCH_KEYS,
  type VisualSpec,
  type VisualSpecPatch,
  type VisualSpecSeed,
  type VisualSpecSource,
} from '../../../common/visualSpec';
import { readTextIfThere, withKeyedLock, writeFileAtomic, writeJsonAtomic } from '../../../platform/files';
import { resolveSafePath } from '../record/projectPaths';
import { readProjectById, withProjectLock, writeProjectJson } from '../record/projectRecord';
import { reframeShots } from './reframeShots';

// The only writer of visual-spec.json. Each change runs under the file's lock, so that a patch sees the one before it.

/** The project's spec. A missing one is made from `seed`, or from the project, and written; a broken one throws. */
export async function readVisualSpec(projectId: string, seed?: VisualSpecSeed): Promise<VisualSpec> {
  return (await tryReadVisualSpec(projectId)) ?? withSpecLock(projectId, () => readOrSeed(projectId, seed));
}

/** Makes the first spec of a project; one that exists is given back unchanged. */
export function seedVisualSpec(projectId: string, seed: VisualSpecSeed): Promise<VisualSpec> {
  return withSpecLock(projectId, () => readOrSeed(projectId, seed));
}

/**
 * The shots on the canvas get a new frame with it, whoever asks for that. An agent names the frame for the episode that it
 * works on (`episodeId`), which may have kept an older one than the series.
 */
export function patchVisualSpec(
  projectId: string,
  patch: VisualSpecPatch,
  { source, episodeId }: { source: VisualSpecSource; episodeId?: string },
): Promise<VisualSpec> {
  // Not under the lock of the spec: who holds that of the canvas may wait for it.
  return withKeyedLock(`frame:${projectId}`, async () => {
    const { before, spec } = await changeVisualSpec(projectId, patch, source);
    const isMeant = source === 'agent' && patch.aspectRatio !== undefined;
    if (isMeant || spec.aspectRatio !== before.aspectRatio) {
      await reframeShots(projectId, { before, to: spec.aspectRatio, episodeId });
    }
    return spec;
  });
}

function changeVisualSpec(
  projectId: string,
  patch: VisualSpecPatch,
  source: VisualSpecSource,
): Promise<{ before: VisualSpec; spec: VisualSpec }> {
  return withSpecLock(projectId, async () => {
    const keys = Object.keys(patch);
    const disallowed = keys.filter((key) => !VISUAL_SPEC_PATCH_KEYS.some((allowed) => allowed === key));
    if (disallowed.length > 0)
      throw new Error(`patch_visual_spec: disallowed keys: ${disallowed.join(', ')}`);
    if (keys.length === 0) throw new Error('patch_visual_spec: empty patch');

    const current = await readOrSeed(projectId);
    const changesStyle = patch.style !== undefined && patch.style !== current.style;
    const followingAnchor = () =>
      changesStyle ? defaultPromptAnchorForStyle(String(patch.style)) : current.promptAnchor;
    const spec = await writeVisualSpec(projectId, {
      ...current,
      ...patch,
      promptAnchor: patch.promptAnchor ?? followingAnchor(),
      revision: current.revision + 1,
      source,
      updatedAt: new Date().toISOString(),
    });
    await noteFrame(projectId, spec);
    // Else what the user has written there since is a wish, which nobody has heard yet.
    if (spec.aspectRatio !== current.aspectRatio) {
      await noteFrameInBrief(projectId, spec.aspectRatio).catch(console.warn);
    }
    return { before: current, spec };
  });
}

/** project.json repeats the frame for those who list projects or add episodes. */
function noteFrame(projectId: string, { aspectRatio }: VisualSpec): Promise<void> {
  return withProjectLock(projectId, async () => {
    const project = await readProjectById(projectId);
    if (!project || project.visualSpecAspectRatio === aspectRatio) return;
    const told = BRIEFED_FRAME.filter((field) => project[field]).map((field) => [field, aspectRatio]);
    await writeProjectJson({
      ...project,
      ...Object.fromEntries(told),
      visualSpecAspectRatio: aspectRatio,
    });
  });
}

const BRIEFED_FRAME = ['aspectRatio', 'tvcAspectRatio'] as const;

/** So does the brief that agents read: from an older one the next script would bring the old frame back. */
async function noteFrameInBrief(projectId: string, aspectRatio: AspectRatio): Promise<void> {
  const topic = resolveSafePath(projectId, 'topic.md');
  await withKeyedLock(topic, async () => {
    const text = (await readTextIfThere(topic)) ?? '';
    const header = parseFrontmatterYaml(FRONTMATTER_PATTERN.exec(text)?.[1] ?? '');
    const old = BRIEFED_FRAME.filter((field) => header[field] && header[field] !== aspectRatio);
    if (old.length === 0) return;
    const changes = Object.fromEntries(old.map((field) => [field, aspectRatio]));
    await writeFileAtomic(topic, changeStageDocument(parseStageDocument(text), changes));
  });
}

/** Takes frame and look over from a reference video's breakdown, in place of what the project had. */
export function importFromVudeziBrief(projectId: string, brief: VudeziBrief): Promise<VisualSpec> {
  const aspectRatio = vudeziBriefAspectRatio(brief);
  const seed = { projectType: 'viral-replicate', aspectRatio, source: 'vudezi' } as const;
  const first = buildFirstVisualSpec(seed, new Date().toISOString());
  return withSpecLock(projectId, () => writeVisualSpec(projectId, { ...first, ...brief.visual }));
}

/**
 * What the checks of plan files and the planning tools need to know; nothing without a readable project.
 * Of a broken spec the project's record knows the last frame.
 */
export async function readProjectTypeAndAspectRatio(
  projectId: string,
): Promise<{ projectType?: ProjectType; aspectRatio?: AspectRatio }> {
  const project = await readProjectById(projectId);
  if (!project) return {};
  const projectType = normalizeProjectType(project.projectType);
  const spec = await readVisualSpec(projectId, { projectType }).catch(() => undefined);
  return { projectType, aspectRatio: spec?.aspectRatio ?? resolveProjectAspectRatio(project) };
}

/** The same frame, read without a lock: for those who hold the project's, which changes of a spec wait for. */
export async function readStoredAspectRatio(project: ProjectRecord): Promise<AspectRatio> {
  const spec = await tryReadVisualSpec(project.id).catch(() => undefined);
  return spec?.aspectRatio ?? resolveProjectAspectRatio(project);
}

/** Nothing when there is no file; any other failure is raised. */
export async function tryReadVisualSpec(projectId: string): Promise<VisualSpec | undefined> {
  const text = await readTextIfThere(resolveSafePath(projectId, VISUAL_SPEC_FILE_NAME));
  return text === undefined ? undefined : parseVisualSpec(parseJson(text));
}

async function readOrSeed(projectId: string, seed?: VisualSpecSeed): Promise<VisualSpec> {
  const stored = await tryReadVisualSpec(projectId);
  if (stored) return stored;
  const project = await readProjectById(projectId);
  if (!seed && !project) {
    throw new Error(`visual-spec.json missing and project not found: ${projectId}`);
  }
  const { projectType = project?.projectType, source } = seed ?? { source: 'default' as const };
  const ownFrame = project ? resolveProjectAspectRatio(project) : undefined;
  const aspectRatio = normalizeAspectRatio(seed?.aspectRatio) ?? ownFrame;
  const tvcTone = seed?.tvcTone ?? project?.tvcTone;
  return writeVisualSpec(
    projectId,
    buildFirstVisualSpec({ projectType, aspectRatio, tvcTone, source }, new Date().toISOString()),
  );
}

/** Checks before it writes, so that a wrong patch leaves the file as it was. */
export async function writeVisualSpec(projectId: string, spec: VisualSpec): Promise<VisualSpec> {
  const checked = parseVisualSpec(spec);
  await writeJsonAtomic(resolveSafePath(projectId, VISUAL_SPEC_FILE_NAME), checked);
  return checked;
}

function withSpecLock<Result>(projectId: string, work: () => Promise<Result>): Promise<Result> {
  return withKeyedLock(`visual-spec:${projectId}`, work);
}
