import { withPictureAddresses } from '../../../common/markdown/articlePictures';
import { baseNameOf, decodeAddress } from '../../../common/paths';
import { t, uiLanguage } from '../../language';
import { localImageUrl } from '../markdown/documentImages';

/** An article as "publish_article" takes it. */
export interface PackedArticle {
  title: string;
  markdown: string;
  coverImage?: string;
  /** The files behind the addresses: a platform cannot fetch them from this machine. */
  imageData?: { originalPath: string; base64: string; mimeType: string }[];
}

interface ArticleParts {
  projectId: string;
  /** From where its pictures count in the project. */
  folder?: string;
  title: string;
  markdown: string;
  /** A stored address. */
  cover?: string;
}

/**
 * Brings the pictures of the project along. One that cannot be read, or belongs to another project, stops it all, by its
 * name: whoever wrote the article may have named what the user would never show.
 */
export async function packArticle({
  projectId,
  folder,
  title,
  ...article
}: ArticleParts): Promise<PackedArticle> {
  /** By the address under which it goes out, the one that stands in the text. */
  const pictures = new Map<string, string>();
  const foreign: string[] = [];
  const take = (written: string) => {
    const url = localImageUrl(written, projectId, folder);
    // Brackets would end the address in the text.
    if (url && projectOf(url) !== projectId) foreign.push(nameOf(written));
    const address =
      url && new URL(url, location.href).href.replace(/[()]/g, (sign) => (sign === '(' ? '%28' : '%29'));
    if (address) pictures.set(address, written);
    return address;
  };
  const coverImage = article.cover && (take(article.cover) ?? article.cover);
  const markdown = withPictureAddresses(article.markdown, take);

  if (foreign.length > 0) {
    throw new Error(t('publishing.picturesOfOthers', { names: listNames(foreign) }));
  }

  const unreadable: string[] = [];
  const imageData: NonNullable<PackedArticle['imageData']> = [];
  // One after the other: together they may be as large as memory allows.
  for (const [originalPath, written] of pictures) {
    const file = await readPicture(originalPath);
    if (file) imageData.push({ originalPath, ...file });
    else unreadable.push(nameOf(written));
  }
  if (unreadable.length > 0) {
    throw new Error(t('publishing.unreadablePictures', { names: listNames(unreadable) }));
  }
  return { title, markdown, ...(coverImage && { coverImage }), ...(imageData.length > 0 && { imageData }) };
}

const listNames = (names: string[]) => new Intl.ListFormat(uiLanguage()).format(names);
const nameOf = (address: string) => baseNameOf(decodeAddress(address));

/** The project whose file the page finds at an address. */
function projectOf(pageUrl: string): string | undefined {
  const id = /^\/~(?:asset|projectfile)\/([^/]+)/.exec(new URL(pageUrl, location.href).pathname)?.[1];
  return id && decodeAddress(id);
}

async function readPicture(address: string): Promise<{ base64: string; mimeType: string } | undefined> {
  const answer = await fetch(address).catch(() => undefined);
  const file = answer?.ok ? await answer.blob().catch(() => undefined) : undefined;
  if (!file?.type.startsWith('image/') || file.size === 0) return undefined;
  const dataUrl = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
  return { base64: dataUrl.slice(dataUrl.indexOf(',') + 1), mimeType: file.type };
}
