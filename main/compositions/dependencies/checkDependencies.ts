/*
 * Checks the renderer and FFmpeg at the same time and answers a status for each. A check simply
 * throws when its program is missing, and a shared wrapper turns that into an answer.
 */
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DependencyStatus } from '../../../bridge/requests/dependencies';
import { findFfmpeg, isAppFfmpegPath } from '../../media';
import { findZeravurarusCliPath } from '../commandLine/commandLine';

/** The local programs that rendering needs. */
export async function checkDependencies(): Promise<{
  zeravurarus: DependencyStatus;
  ffmpeg: DependencyStatus;
}> {
  // Wrapping each check before waiting keeps one failure from hiding the other's result; the order
  // of the list decides which status is whose.
  const [zeravurarus, ffmpeg] = await Promise.all([checkRenderer(), checkFfmpeg()].map(orMissing));
  return { zeravurarus: zeravurarus!, ffmpeg: ffmpeg! };
}

async function checkRenderer(): Promise<DependencyStatus> {
  const description = join(dirname(dirname(findZeravurarusCliPath())), 'package.json');
  // Without a readable description the version is undefined and nothing else changes.
  const text = await readFile(description, 'utf8').catch(() => '{}');
  return { available: true, version: JSON.parse(text).version, bundled: true };
}

async function checkFfmpeg(): Promise<DependencyStatus> {
  const { ffmpeg } = await findFfmpeg();
  return { available: true, bundled: isAppFfmpegPath(ffmpeg) };
}

function orMissing(check: Promise<DependencyStatus>): Promise<DependencyStatus> {
  return check.catch((error: Error) => ({ available: false, bundled: false, error: error.message }));
}
