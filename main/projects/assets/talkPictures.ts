import { createHash } from 'node:crypto';
import { access, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { buildProjectFileUrl } from '../../../common/assets';
import { writeFileAtomic } from '../../../platform/files';
import { getProjectDir } from '../record/projectPaths';
import { assertProjectFolder } from '../record/projectRecord';

/** Hidden in the project, and never reported as a change of it. */
const FOLDER = '.talk';

const ENDINGS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
};

/** Whether it is of a kind that models and pages can show. */
export function isPictureType(mimeType: unknown): mimeType is string {
  return typeof mimeType === 'string' && Object.hasOwn(ENDINGS, mimeType);
}

/** Keeps a picture that came up in a talk, the same one once. Answers the address under which the talk shows it. */
export async function keepTalkPicture(
  projectId: string,
  picture: { mimeType: string; data: string },
): Promise<string> {
  const bytes = Buffer.from(picture.data, 'base64');
  const mark = createHash('sha256').update(bytes).digest('hex').slice(0, 32);
  const name = `${mark}.${ENDINGS[picture.mimeType]}`;
  await assertProjectFolder(projectId);
  const file = join(getProjectDir(projectId), FOLDER, name);
  await access(file).catch(() => writeFileAtomic(file, bytes));
  return buildProjectFileUrl(projectId, `${FOLDER}/${name}`);
}

const NAME = new RegExp(`/\\${FOLDER}/([0-9a-f]{32}\\.(?:${Object.values(ENDINGS).join('|')}))`, 'g');

/** The names of the pictures that a stored message shows. */
export function talkPicturesIn(text: string): string[] {
  return [...text.matchAll(NAME)].map(([, name = '']) => name);
}

export async function deleteTalkPicture(projectId: string, name: string): Promise<void> {
  await rm(join(getProjectDir(projectId), FOLDER, name), { force: true });
}
