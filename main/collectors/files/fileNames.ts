import { existsSync } from 'node:fs';
import { extname } from 'node:path';
import { fitForWindows, toNamePart } from '../../../common/paths';

/** In bytes, for date, author and title together: a number and an ending follow. */
const LONGEST_STEM = 220;

interface NamedPost {
  publishedAt?: string;
  author: string;
  title: string;
}

/** "2026-05-01_Ann_By the sea_1.mp4": how files are called in the user's own folder. */
export function datedName(post: NamedPost, end: string, longestTitle = 60): string {
  const date = post.publishedAt?.slice(0, 10) || 'unknown';
  const author = toNamePart(post.author, 40) || 'unknown';
  const stem = `${date}_${author}_${toNamePart(post.title, longestTitle) || 'untitled'}`;
  const letters = [...stem];
  while (Buffer.byteLength(letters.join('')) > LONGEST_STEM) letters.pop();
  return `${letters.join('')}_${end}`;
}

/** The id of a post as a name in a project. */
export function idName(id: string): string {
  return fitForWindows(toNamePart(id, 64)) || 'unknown';
}

/** The path, with "_2", "_3" … before its ending while a file of that name exists. */
export function uniqueFilePath(path: string): string {
  const ending = extname(path);
  const stem = path.slice(0, path.length - ending.length);
  let free = path;
  for (let number = 2; existsSync(free); number++) free = `${stem}_${number}${ending}`;
  return free;
}
