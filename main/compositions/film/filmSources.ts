import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { assetTypeOfFile } from '../../../common/assets';
import { baseNameOf } from '../../../common/paths';
import type { Place } from '../../../common/project';
import { filesOfFilm } from '../../../platform/compositor';
import { fingerprintOf } from '../../../platform/files';
import { folderOf } from '../../projects';
import { keepMadeFrom } from './MadeFromFile';

/** What a film would be made of now. */
export interface FilmSources {
  text: string;
  page: string;
  /** Of the files that the page names, in order. */
  files: string[];
  /** Addresses of pictures, films and sounds that the page names and nobody has. */
  missing: string[];
  /** When the last of its media was written, in milliseconds. */
  mediaAt: number;
}

export const hashOf = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 24);

/** Fails for a page that cannot be read. */
export async function readFilmSources(workspace: string): Promise<FilmSources> {
  const { page, files, missing } = await filesOfFilm(workspace);
  const prints = await Promise.all(files.map((file) => fingerprintOf(file).catch(() => 'missing')));
  // Fonts are put there by the program itself.
  const times = await Promise.all(files.filter(assetTypeOfFile).map(timeOf));
  return { text: page, page: hashOf(page), files: prints.sort(), missing, mediaAt: Math.max(0, ...times) };
}

/** 0 for what is not there. */
export async function timeOf(file: string): Promise<number> {
  return stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
}

/** The names of the pictures, films and sounds that the page of a place asks for in vain. */
export async function listMissingMedia(place: Place): Promise<string[]> {
  const sources = await readFilmSources(folderOf(place)).catch(() => undefined);
  return (sources?.missing ?? []).map(baseNameOf);
}

/** Keeps what a finished film was made of. `sources` were read before its rendering began. */
export async function keepFilmSources(
  workspace: string,
  film: string,
  { page, files }: FilmSources,
): Promise<void> {
  await keepMadeFrom(workspace, { film: { film: await fingerprintOf(film), page, files } });
}
