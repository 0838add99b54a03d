import { posix } from 'node:path';
import { isPlainObject, textOf } from '../../../common/json';
import { withPictureAddresses } from '../../../common/markdown/articlePictures';
import { localPathOf, nameOfAddress } from '../../../common/paths';
import { stageDocumentFileName } from '../../../common/pipeline';
import { quoteNames } from '../../../common/text';
import { readRegularFile } from '../../../platform/files';
import { fileOf, findPlace, locateOwnMedium, pictureTypeOf } from '../../projects';
import { mainLanguage, translateMain } from '../../requests';

interface WorkOfRun {
  projectId: string;
  episodeId?: string;
}

/**
 * An agent's article, as "publish_article" takes it, with the pictures that it names: a platform cannot fetch them from
 * this machine. One that is no picture of the project stops the article.
 */
export async function withOwnPictures(article: unknown, run: WorkOfRun): Promise<unknown> {
  if (!isPlainObject(article)) return article;
  /** By the address under which it goes out, the one that stands in the text. */
  const pictures = new Map<string, string>();
  const take = (written: string) => {
    const path = pathOf(written);
    // Blanks and brackets would end the address in the text.
    const address = path && written.replace(/[\s()<>"]/g, encodeSign);
    if (address) pictures.set(address, path);
    return address;
  };
  const cover = textOf(article.coverImage);
  const coverImage = cover && (take(cover) ?? cover);
  const markdown = withPictureAddresses(textOf(article.markdown) ?? '', take);
  const readPicture = pictures.size > 0 ? await openPictures(run) : undefined;
  const imageData: object[] = [];
  const missing: string[] = [];
  for (const [originalPath, path] of pictures) {
    const picture = await readPicture?.(path);
    if (picture) imageData.push({ originalPath, ...picture });
    else missing.push(nameOfAddress(path));
  }
  if (missing.length > 0) {
    const names = quoteNames(missing, mainLanguage());
    throw new Error(translateMain('publishing.unreadablePictures', { names }));
  }
  return { ...article, markdown, ...(coverImage && { coverImage }), imageData };
}

/** What stands for a file of this machine; nothing for an address of the web. */
const pathOf = (address: string) =>
  /^(asset|projectfile):\/\//.test(address) ? address : localPathOf(address);

const encodeSign = (sign: string) => ({ '(': '%28', ')': '%29' })[sign] ?? encodeURIComponent(sign);

async function openPictures({ projectId, episodeId }: WorkOfRun) {
  const article = fileOf(await findPlace(projectId, episodeId), stageDocumentFileName('publish'));
  const folder = posix.dirname(article.relativePath);
  return async (path: string) => {
    // Agents name files from the project's folder, and documents from their own.
    for (const place of new Set([posix.join(folder, path), path])) {
      const file = await locateOwnMedium(place, projectId).catch(() => undefined);
      const bytes = file && (await readRegularFile(file).catch(() => undefined));
      const mimeType = bytes && pictureTypeOf(bytes);
      if (mimeType) return { base64: bytes.toString('base64'), mimeType };
    }
    return undefined;
  };
}
