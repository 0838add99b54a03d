/*
 * Turns the outcome of a run into what a task stores, and a stored task back into a report.
 * `toTaskResult` builds on `toReport`, so a window and the task list get the same report fields.
 * On the way back `readVudeziReportForTask` takes each field with a fallback, and makes the
 * addresses anew from paths.
 */
import { join } from 'node:path';
import { VUDEZI_BRIEF_FILE_NAME, type VudeziReport } from '../../../common/breakdown';
import { textOf } from '../../../common/json';
import type { BackgroundTask } from '../../../common/tasks';
import { readTextIfThere } from '../../../platform/files';
import { translateMain } from '../../requests';
import { pathsFromHookFrameUrls } from './report/assetServerPaths';
import type { VudeziRunResult } from './runVudezi';
import { readBriefFromFile, reportFileReadable } from './vudeziRunStore';

// What the task list keeps of a finished breakdown. Earlier versions may have kept less of it.

type Stored = BackgroundTask['result'];
type ToUrl = (path: string) => string;

export function toReport(run: VudeziRunResult, toUrl: ToUrl): VudeziReport {
  const { reportPath, reportMarkdown, limitations, brief, hookFramePaths } = run;
  const hookFrameUrls = hookFramePaths.map(toUrl);
  return { reportPath, reportUrl: toUrl(reportPath), reportMarkdown, hookFrameUrls, limitations, brief };
}

export function toTaskResult(run: VudeziRunResult, toUrl: ToUrl) {
  const { persistDir, briefPath, videoName, durationSec, reportPath } = run;
  // The report comes first; a run without a brief lists it alone.
  const paths = briefPath ? [reportPath, briefPath] : [reportPath];
  const hasBrief = run.brief !== undefined;
  const result = { ...toReport(run, toUrl), persistDir, briefPath, videoName, durationSec, hasBrief, paths };
  return { result, paths };
}

/**
 * Goes by the stored flag or path and does not look at the disk, so the brief may still turn out
 * to be unreadable.
 */
export function vudeziResultHasBrief(result: Stored): boolean {
  return result?.hasBrief === true || !!textOf(result?.briefPath);
}

/**
 * May name a file that was never written, since a run without a brief has a folder too; whoever
 * reads it must expect nothing.
 */
export function vudeziBriefPathOf(result: Stored): string | undefined {
  return textOf(result?.briefPath) ?? inPersistDir(result, VUDEZI_BRIEF_FILE_NAME);
}

function vudeziReportPathOf(result: Stored): string | undefined {
  return textOf(result?.reportPath) ?? inPersistDir(result, 'report.md');
}

function inPersistDir(result: Stored, name: string): string | undefined {
  const persistDir = textOf(result?.persistDir);
  return persistDir && join(persistDir, name);
}

/** The report of a finished task. Throws why there is none to show. */
export async function readVudeziReportForTask(
  task: BackgroundTask | undefined,
  toUrl: ToUrl,
): Promise<VudeziReport> {
  if (task?.type !== 'video-vudezi' || task.status !== 'completed' || !task.result) {
    throw new Error(translateMain('vudezi.notReady'));
  }
  const { result, args } = task;
  const reportPath = vudeziReportPathOf(result);
  // Checked even if the task holds the text itself: once the file is gone, the stored markdown is
  // not shown either.
  if (!reportPath || !(await reportFileReadable(reportPath))) {
    throw new Error(translateMain('vudezi.reportGone'));
  }
  // Frames are stored only as addresses, so their paths have to be won back from these; without a
  // list there are none.
  const frames = Array.isArray(result.hookFrameUrls) ? result.hookFrameUrls : [];
  return {
    reportPath,
    // The server may have another port by now than the one in stored addresses.
    reportUrl: toUrl(reportPath),
    hookFrameUrls: pathsFromHookFrameUrls(frames).map(toUrl),
    reportMarkdown: textOf(result.reportMarkdown) ?? (await readTextIfThere(reportPath)) ?? '',
    limitations: textOf(result.limitations),
    brief: await readBriefFromFile(vudeziBriefPathOf(result)),
    videoPath: textOf(args.videoPath),
    videoName: textOf(result.videoName) ?? textOf(args.label),
  };
}
