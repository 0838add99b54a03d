import { collectStoryboardShots, describeLeft, readOpenCanvas } from '../../../common/canvas';
import { type FilmState, findOpenFailure, nextGeneration } from '../../../common/compositions';
import { belongsTo, type Place } from '../../../common/project';
import { GENERATE_WORKFLOW, type WorkflowRunSummary } from '../../../common/workflow';
import { readTextIfThere } from '../../../platform/files';
import { hasEditorAtWork, isFilmCurrent, listMissingMedia, readCut, readFilmState } from '../../compositions';
import { fileOf, findPlace, folderOf } from '../../projects';
import { mainLanguage, translateMain } from '../../requests';

const MOST_SHOTS = 40;
/** Enough to know a shot by. */
const GLANCE = 60;

/** Where the director is, and what has run there. */
export interface FilmScope {
  projectId: string;
  episodeId?: string;
  listRuns(): Promise<WorkflowRunSummary[]>;
}

/**
 * The shots as they stand and how near the film is, so that "the last shot" and "shorter" mean something. A film may have a
 * cut and no shots: then it is made of the user's own media, or what lies on the canvas was wished for one by one, and has
 * buttons of its own.
 */
export async function describeFilm(scope: FilmScope): Promise<string | undefined> {
  const { projectId, episodeId } = scope;
  const place = await findPlace(projectId, episodeId);
  const [shots, cut] = [await describeShots(projectId, episodeId, GLANCE), await readCut(place)];
  if (!shots && !cut) return undefined;
  const next = shots ? await describeNextPress(scope) : await describeCut(place);
  const state = [cut && `剪好的影片长 ${round(cut.seconds)} 秒。`, next];
  return [shots, state.filter(Boolean).join('')].filter(Boolean).join('\n');
}

async function describeCut(place: Place): Promise<string> {
  if (hasEditorAtWork(place)) return EDITOR_AT_WORK;
  const lost = await listMissingMedia(place);
  if (lost.length > 0) return tellLostFiles(lost);
  return tellCut((await isFilmCurrent(folderOf(place))) ? 'film' : 'cut');
}

const EDITOR_AT_WORK = '剪辑师正在把新素材剪进影片：要改剪辑，等他做完再委派 videoEditor。';

const tellLostFiles = (names: readonly string[]) =>
  `影片用到的这些文件不存在，无法渲染：${names.join('、')}。接着委派 videoEditor 换掉或去掉。`;

const tellCut = (step: 'cut' | 'film') =>
  step === 'film'
    ? '成片已是最新。'
    : `影片已剪好，最新的成片还没有渲染：用户点击“${translateMain('pipeline.renderFilm')}”就会做好。`;

/** A line for each shot of the canvas. "The third one" is not always S03. */
export async function describeShots(
  projectId: string,
  episodeId?: string,
  longest = Number.POSITIVE_INFINITY,
): Promise<string | undefined> {
  const place = await findPlace(projectId, episodeId);
  const text = await readTextIfThere(fileOf(place, 'canvas.json').absolutePath);
  const shots = text ? readOpenCanvas(text).nodes.flatMap(collectStoryboardShots) : [];
  if (shots.length === 0) return undefined;
  const seconds = shots.reduce((sum, { duration }) => sum + duration, 0);
  const lines = shots.slice(0, MOST_SHOTS).map(({ id, duration, description, scene, dialogue }, at) => {
    const shorten = (text: string) => (text.length > longest ? `${text.slice(0, longest)}…` : text);
    const sight = shorten(description || scene);
    const line = dialogue && `“${shorten(dialogue)}”`;
    return `${at + 1}. ${id}，${round(duration)} 秒：${[sight, line].filter(Boolean).join(' ')}`;
  });
  const more = shots.length > MOST_SHOTS ? [`- ……共 ${shots.length} 个`] : [];
  return [`画布上的镜头（共 ${round(seconds)} 秒）：`, ...lines, ...more].join('\n');
}

/** What brings the film on, by the name that its button has now, and what stands in the way. */
export async function describeNextPress({
  projectId,
  episodeId,
  listRuns,
}: FilmScope): Promise<string | undefined> {
  const place = await findPlace(projectId, episodeId);
  if (hasEditorAtWork(place)) return EDITOR_AT_WORK;
  const film = await readFilmState(place);
  const left = describeLeft(film.media.left, { translate: translateMain, language: mainLanguage() });
  const runs = (await listRuns().catch(() => [])).filter(
    ({ workflowId, plan }) => workflowId === GENERATE_WORKFLOW && belongsTo(place, plan),
  );
  const failure = findOpenFailure(film, runs, place);
  const notes = [
    describeStep(
      film,
      runs.some(({ status }) => status === 'running'),
    ),
    left.length > 0 && `影片里还缺、“生成”也不会做的素材：${left.join('；')}。`,
    failure && `上一次生成失败了：${failure.join('；') || '原因不明'}`,
  ];
  return notes.filter(Boolean).join('') || undefined;
}

/** A run cuts in what it makes; what was ordered by hand waits for one. */
function describeStep(film: FilmState, isRunning: boolean): string | undefined {
  const next = nextGeneration(film);
  const press =
    next &&
    `「${translateMain('chat.canvasReady.title')}」卡片上的“${translateMain(`chat.canvasReady.${next}`)}”`;
  const { generating } = film.media;
  if (generating > 0) {
    const rest = press ? `这次改到的素材，等它们做好后由用户点击${press}。` : '';
    return `正在生成 ${generating} 个素材${isRunning ? '，做好后会自动剪进影片' : ''}。${rest}`;
  }
  if (press) {
    const behind = film.step === 'behind' ? '画布上已有的改动也还没有剪进影片，会一起剪。' : '';
    return `下一步由用户点击${press}，做好后会自动剪进影片。${behind}`;
  }
  switch (film.step) {
    case 'behind':
      if (film.lostFiles?.length) return tellLostFiles(film.lostFiles);
      return '没有素材要生成，但画布的改动还没有剪进影片：接着委派 videoEditor 剪进去。';
    case 'cut':
    case 'film':
      return tellCut(film.step);
    case 'none':
      return undefined;
  }
}

const round = (seconds: number) => Math.round(seconds * 10) / 10;
