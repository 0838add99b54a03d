import { readdir } from 'node:fs/promises';
import { assetTypeOfFile } from '../../../common/assets';
import { wholeSeries } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { fileOf, findPlace } from '../../projects';

/** What the user can look at already, in one line; nothing while there is none. Runs and buttons make it, not the talk. */
export async function describeFinished(projectId: string, episodeId?: string): Promise<string | undefined> {
  const place = await findPlace(projectId, episodeId).catch(() => wholeSeries(projectId));
  const exports = fileOf(place, 'exports');
  const [films, documents] = await Promise.all([
    listNames(exports.absolutePath),
    listNames(fileOf(wholeSeries(projectId), '.').absolutePath),
  ]);
  const finished = [
    ...films
      .filter((name) => name.startsWith('final.') && assetTypeOfFile(name) === 'video')
      .map((name) => `影片 ${exports.relativePath}/${name}`),
    ...documents.filter((name) => name === `${ARTICLE_STEP}.md`).map((name) => `文章 ${name}`),
    ...documents.filter((name) => name.endsWith('.pptx')).map((name) => `演示文稿 ${name}`),
  ];
  return finished.length > 0 ? `已经做好：${finished.join('、')}。` : undefined;
}

const listNames = (folder: string) => readdir(folder).catch((): string[] => []);
