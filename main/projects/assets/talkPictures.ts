import { createHash } from 'node:crypto';
import { access, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { buildProjectFileUrl } from '../../../common/assets';
import { listFolders, writeFileAtomic } from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { getProjectDir, resolveInWorkspace } from '../record/projectPaths';
import { assertProjectFolder } from '../record/projectRecord';

/** Hidden in the project, and never reported as a change of it. */
const FOLDER = '.talk';

const ENDINGS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
};

/** How the kinds begin that models and pages can show. */
const BEGINNINGS: [mimeType: string, bytes: RegExp][] = [
  ['image/png', /^\x89PNG/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/gif', /^GIF8/],
];

/** What a picture is, whatever its sender calls it; nothing for what cannot be shown. */
export function pictureTypeOf(bytes: Buffer): string | undefined {
  const beginning = bytes.toString('latin1', 0, 12);
  return BEGINNINGS.find(([, pattern]) => pattern.test(beginning))?.[0];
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
  const file = resolveInWorkspace(getProjectDir(projectId), FOLDER, name);
  await access(file).catch(() => writeFileAtomic(file, bytes));
  return buildProjectFileUrl(projectId, `${FOLDER}/${name}`);
}

const NAME = new RegExp(`/\\${FOLDER}/([0-9a-f]{32}\\.(?:${Object.values(ENDINGS).join('|')}))`, 'g');

/** The names of the pictures that a stored message shows. */
export function talkPicturesIn(text: string): string[] {
  return [...text.matchAll(NAME)].map(([, name = '']) => name);
}

/** For when every talk is gone. */
export async function deleteAllTalkPictures(): Promise<void> {
  const projects = await listFolders(getProjectsDir());
  await Promise.all(
    projects.map((id) => rm(join(getProjectDir(id), FOLDER), { recursive: true, force: true })),
  );
}

/** A reply that is being written may not be stored yet. */
const LONGEST_REPLY_MS = 24 * 60 * 60 * 1000;

/** Deletes those that no stored message shows any more: the ones in `gone` now, others when no reply can still need them. */
export async function deleteTalkPictures(
  projectId: string,
  { shown, gone }: { shown: ReadonlySet<string>; gone: ReadonlySet<string> },
): Promise<void> {
  const folder = resolveInWorkspace(getProjectDir(projectId), FOLDER);
  for (const name of await readdir(folder).catch(() => [])) {
    if (shown.has(name)) continue;
    const file = join(folder, name);
    if (gone.has(name) || (await stat(file)).mtimeMs < Date.now() - LONGEST_REPLY_MS) {
      await rm(file, { force: true });
    }
  }
}
