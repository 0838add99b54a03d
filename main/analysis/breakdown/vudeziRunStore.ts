import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  parseVudeziBriefText,
  VUDEZI_BRIEF_FILE_NAME,
  type VudeziBrief,
  type VudeziGoal,
} from '../../../common/breakdown';
import { succeeds } from '../../../common/errors';
import {
  copyFileAtomic,
  makeFolder,
  readTextIfThere,
  writeFileAtomic,
  writeJsonAtomic,
} from '../../../platform/files';
import { getAppDir } from '../../folders';

/** Where the reports of all breakdowns lie, each in a folder of its own. */
export function vudeziPersistRoot(): string {
  return join(getAppDir(), 'vudezi');
}

interface FinishedRun {
  id: string;
  reportMarkdown: string;
  brief?: VudeziBrief;
  hookFramePaths: readonly string[];
  meta: {
    videoPath: string;
    videoName: string;
    durationSec: number;
    goals: readonly VudeziGoal[];
    source: 'wizard' | 'tool';
  };
}

/** Keeps what a breakdown has brought; an earlier one of the same id is replaced. Answers where it lies. */
export async function persistRun({ id, reportMarkdown, brief, hookFramePaths, meta }: FinishedRun) {
  const persistDir = join(vudeziPersistRoot(), id);
  await makeFolder(join(persistDir, 'frames'));
  const reportPath = join(persistDir, 'report.md');
  const briefPath = join(persistDir, VUDEZI_BRIEF_FILE_NAME);
  await writeFileAtomic(reportPath, reportMarkdown);
  if (brief) await writeJsonAtomic(briefPath, brief);
  const kept: string[] = [];
  for (const frame of hookFramePaths) {
    const path = join(persistDir, 'frames', basename(frame));
    await copyFileAtomic(frame, path);
    kept.push(path);
  }
  await writeJsonAtomic(join(persistDir, 'meta.json'), { ...meta, completedAt: Date.now() });
  return { persistDir, reportPath, hookFramePaths: kept, ...(brief && { briefPath }) };
}

/** The brief in a file; nothing for one that is gone or has a fault. */
export async function readBriefFromFile(path: string | undefined): Promise<VudeziBrief | undefined> {
  const text = path && (await readTextIfThere(path).catch(() => undefined));
  if (!text) return undefined;
  try {
    return parseVudeziBriefText(text);
  } catch {
    return undefined;
  }
}

export function reportFileReadable(path: string): Promise<boolean> {
  return succeeds(stat(path));
}
