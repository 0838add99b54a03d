import { readOpenCanvas } from '../../../../common/canvas';
import { isUntouchedComposition } from '../../../../common/compositions';
import { getPlanArtifactSpec, type PlanPrimitiveId } from '../../../../common/storyboard';
import { outlineCanvas } from '../../../canvas';
import { describeNewFrame } from '../../../compositions';
import { fileOf, findPlace, readPlanArtifact } from '../../../projects';
import { keepSeenPage, sha256Of } from '../../../tools';
import { describeShots } from '../describeFilm';
import { isCanvasAhead } from '../planOrigins';
import type { DelegationRun } from './DelegationRun';
import { KEEP_CANVAS, LONGEST_TEXT } from './texts';

type Scope = Pick<DelegationRun, 'projectId' | 'episodeId'>;

const WRITERS_OF_SHOTS: readonly PlanPrimitiveId[] = ['viralWriter', 'storyboardMaster', 'promptMaster'];

/**
 * For who changes a document that a canvas was made from. Small changes are made on the canvas alone, and the document
 * would undo them without a word.
 */
export async function describeNewerShots(
  { projectId, episodeId }: Scope,
  step: PlanPrimitiveId,
): Promise<string | undefined> {
  const fileName = getPlanArtifactSpec(step)?.fileName;
  if (!fileName || !WRITERS_OF_SHOTS.includes(step)) return undefined;
  if (!(await isCanvasAhead(projectId, fileName, episodeId).catch(() => false))) return undefined;
  const shots = await describeShots(projectId, episodeId).catch(() => undefined);
  return shots && `${shots}\n${KEEP_CANVAS}`;
}

/** For an editor, who works from the media of the canvas. */
export async function describeMedia({ projectId, episodeId }: Scope): Promise<string | undefined> {
  try {
    const { content } = await readPlanArtifact(projectId, 'canvas.json', { episodeIdHint: episodeId });
    if (!content) return undefined;
    const outline = outlineCanvas(readOpenCanvas(content));
    return `画布现状（按镜头，含素材地址；没写到的才读 canvas.json）：\n${outline}`;
  } catch {
    // A broken canvas is told where it is read.
    return undefined;
  }
}

/** For an editor, too: most wishes change a few words or times of the page. He then knows it as if he had read it. */
export async function describePage(
  { projectId, episodeId }: Scope,
  runId: string,
  page: string | undefined,
): Promise<string | undefined> {
  const place = await findPlace(projectId, episodeId);
  const { absolutePath, relativePath } = fileOf(place, 'index.html');
  const told = tellPage(relativePath, page);
  if (told) keepSeenPage({ runId, agent: { agentId: 'video-editor' } }, absolutePath, sha256Of(page ?? ''));
  const newFrame = await describeNewFrame(place).catch(() => undefined);
  return [newFrame, told].filter(Boolean).join('\n\n') || undefined;
}

/** Nothing for a page that nobody has cut yet, and for one that is better read piece by piece. */
export function tellPage(relativePath: string, page: string | undefined): string | undefined {
  if (!page || isUntouchedComposition(page) || page.length > LONGEST_TEXT) return undefined;
  return `影片的页面 ${relativePath} 全文如下，不必再读：\n${page.trimEnd()}`;
}
