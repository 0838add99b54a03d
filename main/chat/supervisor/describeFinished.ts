/*
 * Lists the finished things of a project by reading its folders: rendered films, the article and
 * slide decks. Films come from the exports folder of the episode or series at hand, documents from
 * the root of the whole series. Once there is an article, the canvas is searched too, for pictures
 * that the article could still take in. Folders or a canvas that cannot be read count as empty, so
 * the answer gets shorter instead of failing.
 */
import { readdir } from 'node:fs/promises';
import { assetTypeOfFile } from '../../../common/assets';
import {
  collectCanvasNodes,
  nodeDisplayLabel,
  nodesOfFilm,
  parseCanvasDocument,
} from '../../../common/canvas';
import { textOf } from '../../../common/json';
import { baseNameOf } from '../../../common/paths';
import { type Place, wholeSeries } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { readTextIfThere } from '../../../platform/files';
import { fileOf, findPlace } from '../../projects';

const ARTICLE = `${ARTICLE_STEP}.md`;
const MOST_PICTURES = 20;

/** What the user can look at already, in a few words; nothing while there is none. Runs and buttons make it, not the talk. */
export async function describeFinished(projectId: string, episodeId?: string): Promise<string | undefined> {
  // An episode that cannot be found falls back to the whole series, so its exports are looked at
  // instead.
  const place = await findPlace(projectId, episodeId).catch(() => wholeSeries(projectId));
  const exports = fileOf(place, 'exports');
  const [films, documents] = await Promise.all([
    listNames(exports.absolutePath),
    listNames(fileOf(wholeSeries(projectId), '.').absolutePath),
  ]);
  const hasArticle = documents.includes(ARTICLE);
  const finished = [
    ...films
      .filter((name) => name.startsWith('final.') && assetTypeOfFile(name) === 'video')
      .map((name) => `影片 ${exports.relativePath}/${name}`),
    ...(hasArticle ? [`文章 ${ARTICLE}`] : []),
    ...documents.filter((name) => name.endsWith('.pptx')).map((name) => `演示文稿 ${name}`),
  ];
  if (finished.length === 0) return undefined;
  // Pictures are a mere addition: if looking for them fails, the sentence about finished work
  // still goes out.
  const pictures = hasArticle ? await listNewPictures(place).catch(() => []) : [];
  return [
    `已经做好：${finished.join('、')}。`,
    ...(pictures.length > 0 ? [`做好了、${ARTICLE} 还没有用的图：${pictures.join('，')}。`] : []),
  ].join('\n');
}

/** The pictures that were made for no film, and that the article does not show yet, each with its address. */
async function listNewPictures(place: Place): Promise<string[]> {
  const [text, article = ''] = await Promise.all([
    readTextIfThere(fileOf(place, 'canvas.json').absolutePath),
    readTextIfThere(fileOf(wholeSeries(place.projectId), ARTICLE).absolutePath),
  ]);
  const canvas = parseCanvasDocument(text ?? '');
  if (!canvas) return [];
  const ofFilm = nodesOfFilm(canvas);
  const pictures = collectCanvasNodes(canvas.nodes).flatMap(({ id, type, data = {} }) => {
    const address = type === 'aiImage' ? textOf(data.resultImageUrl) : undefined;
    // The slash keeps a name from matching the tail of a longer one: "/cat.png" is not found in
    // "/wildcat.png".
    if (!address || ofFilm.has(id) || article.includes(`/${baseNameOf(address)}`)) return [];
    return [`“${nodeDisplayLabel({ id, data })}” ${address}`];
  });
  // Keeps the end of the list in canvas order: of 25 pictures the first 5 are dropped.
  return pictures.slice(-MOST_PICTURES);
}

const listNames = (folder: string) => readdir(folder).catch((): string[] => []);
