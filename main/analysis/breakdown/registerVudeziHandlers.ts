/*
 * Connects windows with film breakdowns: they start, cancel, read, list, save, open and export
 * them here, and the task queue gets the handler that makes them in the background. A start leads
 * either to a session or to a task, and its answer says which, with the id. Later questions bring
 * that id back, to be looked up among the sessions or in the queue. Both sides share the answers
 * kept from unfinished runs, so that a run begun in a window can go on as a task.
 */
import { basename, dirname } from 'node:path';
import { type AnswerOf, type AskOf, IPC_CHANNELS, type IpcFlat, ipcFail } from '../../../bridge';
import {
  NO_SPEECH_MODEL,
  parseVudeziGoals,
  VUDEZI_MAX_DURATION_SEC,
  type VudeziImportableTask,
  type VudeziStartRequest,
  WIZARD_VUDEZI_MAX_DURATION_SEC,
} from '../../../common/breakdown';
import { textOf } from '../../../common/json';
import { type BackgroundTask, isDeleted, isTerminalStatus } from '../../../common/tasks';
import { dialogs, type Requester } from '../../../platform/desktop';
import { putBesideOthers, writeFileAtomic } from '../../../platform/files';
import { withGateway } from '../../generation';
import { FfmpegService } from '../../media';
import { answer, registerIpcHandler, registerIpcHandlerWithSender, translateMain } from '../../requests';
import { lastToolOrderOf, paidOrderOf, taskQueueService } from '../../tasks';
import { lacksSpeechModel, probeMediaTracks } from './findSpokenText';
import { exportVudeziReportToDocx } from './report/exportVudeziReportToDocx';
import { vudeziReportFileName } from './report/reportTitles';
import { findVudeziModels } from './runVudezi';
import { createVideoVudeziHandler } from './videoVudeziHandler';
import { readBriefFromFile } from './vudeziRunStore';
import { VUDEZI_TASK_LABEL, VudeziSessions } from './vudeziSessions';
import { readVudeziReportForTask, vudeziBriefPathOf, vudeziResultHasBrief } from './vudeziTaskResult';

interface VudeziServices {
  /** The address under which windows load a local file. */
  toUrl(path: string): string;
  /** Lets windows load these files. */
  allowFiles(paths: string[]): void;
  /** Shows the report of a task in the breakdown window. */
  openVudeziToolWindow(report: { taskId: string }): Promise<void>;
}

/** What windows ask about breakdowns, and how the queue makes those in the background. */
export function registerVudeziHandlers({ toUrl, allowFiles, openVudeziToolWindow }: VudeziServices): void {
  const channels = IPC_CHANNELS.vudezi;
  const sessions = new VudeziSessions(toUrl);
  // Tasks get the same store of unfinished answers that the sessions fill, so both must come from
  // this one object.
  taskQueueService.registerHandler(createVideoVudeziHandler(toUrl, sessions.unfinished));

  /** The film was picked in an earlier run of the program, perhaps. */
  const allowFilmOf = ({ videoPath }: { videoPath?: string }) => videoPath && allowFiles([videoPath]);

  // Needs the sender, since a session is tied to whoever asked for it.
  registerIpcHandlerWithSender(
    channels.start,
    answer('Unknown error', (ask, requester: Requester) => startVudezi(ask, requester, sessions)),
  );

  registerIpcHandler(
    channels.cancel,
    answer('Unknown error', async ({ taskId, sessionId }) => {
      // A task id goes first when both are given. Success is then what the queue says, and a false
      // comes without a message.
      if (taskId) return { success: await taskQueueService.cancel(taskId) };
      if (!sessionId) return refuse('vudezi.noId');
      return sessions.cancel(sessionId) ? { success: true } : refuse('vudezi.noSession');
    }),
  );

  registerIpcHandler(
    channels.getReport,
    answer('Unknown error', async ({ taskId, sessionId }): Promise<AnswerOf<'vudezi:getReport'>> => {
      // Here the session id goes first, unlike in cancel, and a session without a report is
      // refused without a look at the task id.
      if (sessionId) {
        const report = sessions.reportOf(sessionId);
        return report ? { success: true, ...report } : refuse('vudezi.notReady');
      }
      if (!taskId) return refuse('vudezi.noId');
      const report = await readVudeziReportForTask(taskQueueService.getTaskById(taskId), toUrl);
      // Before the answer leaves, so that the window can load the film as soon as it has the path.
      allowFilmOf(report);
      return { success: true, ...report };
    }),
  );

  registerIpcHandler(
    channels.listImportable,
    answer('Unknown error', async () => ({ success: true as const, tasks: await listImportable() })),
  );

  registerIpcHandler(
    channels.saveToTask,
    answer('Unknown error', async ({ sessionId }): Promise<AnswerOf<'vudezi:saveToTask'>> => {
      const id = sessionId?.trim();
      if (!id) return refuse('vudezi.noId');
      // A session is recorded as a task under its own id. Saving twice therefore finds the first
      // task and makes no second one.
      const saved = taskQueueService.getTaskById(id);
      // The user may have deleted it meanwhile.
      if (!saved && !sessions.record(id)) return refuse('vudezi.notReady');
      return { success: true, taskId: id, ...(saved && { alreadySaved: true }) };
    }),
  );

  registerIpcHandler(
    channels.openReport,
    answer('Unknown error', async ({ taskId }) => {
      await openVudeziToolWindow({ taskId });
      return { success: true as const };
    }),
  );

  registerIpcHandler(channels.exportReport, answer('Unknown error', exportReport));
}

/**
 * The text is translated here, ready to be shown; the code is for windows that must tell one
 * refusal from another.
 */
function refuse(key: string, code?: string) {
  return ipcFail(translateMain(key), code);
}

/**
 * Checks the film, then looks for work to join before it starts any: a session to follow, then an
 * open task, then a new session or a new task. Moving the checks for existing work further down
 * would start, and pay for, the same breakdown twice.
 */
async function startVudezi(
  ask: VudeziStartRequest,
  requester: Requester,
  sessions: VudeziSessions,
): Promise<AnswerOf<'vudezi:start'>> {
  const { videoPath, runMode } = ask;
  const source = ask.source === 'wizard' ? 'wizard' : 'tool';
  const { duration } = await new FfmpegService().getVideoInfo(videoPath);
  // A film of exactly the limit passes. This limit is checked for both sources, the wizard's own
  // only after it.
  if (duration > VUDEZI_MAX_DURATION_SEC) return refuse('vudezi.tooLong');
  if (source === 'wizard' && duration > WIZARD_VUDEZI_MAX_DURATION_SEC) {
    return refuse('vudezi.tooLongForWizard');
  }
  if (await lacksSpeechModel(await probeMediaTracks(videoPath))) {
    return refuse('vudezi.noSpeechModel', NO_SPEECH_MODEL);
  }
  // By its name, since the list of models may be out of reach when a task goes on.
  const { vision: model } = await findVudeziModels(ask.model);
  const modelOf = await withGateway(async ({ accountId = '' }) => accountId);
  // These four fields tell whether two asks are the same. Sessions, earlier tasks and kept answers
  // are all searched with this one object, so a field added here takes part in each of those
  // comparisons.
  const args = { videoPath, goals: parseVudeziGoals(ask.goals), model, modelOf };
  // Asked for before, here or in the background, it goes on, and is paid for once.
  const followed = sessions.follow({ ...args, source }, requester);
  if (followed) return { success: true, mode: 'foreground', sessionId: followed };
  const last = source === 'tool' ? lastToolOrderOf('video-vudezi', args) : undefined;
  // An open task is joined. One that has ended goes on to serve below, where its paid work may be
  // used again.
  if (last && !isTerminalStatus(last.status)) return { success: true, mode: 'background', taskId: last.id };
  if (!shouldRunVudeziInBackground({ runMode, source, durationSec: duration })) {
    const sessionId = sessions.start({ ...args, source }, requester);
    return { success: true, mode: 'foreground', sessionId };
  }
  // In the queue the source is "tool" even if the wizard asked for the background.
  const wish = { ...args, source: 'tool', label: VUDEZI_TASK_LABEL };
  const answers = await sessions.unfinished.answersTo(args);
  // Answers of an unfinished session come before whatever the last task has to offer.
  const paid = answers ? { answers } : paidOrderOf(last, args);
  // Queued before the kept answers are dropped: if this throws, they are still there for the next
  // attempt.
  const taskId = taskQueueService.enqueue('video-vudezi', wish, { paid });
  // The task has them now.
  await sessions.unfinished.keep(args, undefined);
  return { success: true, mode: 'background', taskId };
}

/** Where the window has not chosen, long films go on without it. */
export function shouldRunVudeziInBackground({
  runMode,
  source,
  durationSec,
}: Pick<VudeziStartRequest, 'runMode' | 'source'> & { durationSec: number }): boolean {
  if (runMode === 'background') return true;
  if (runMode === 'foreground' || source === 'wizard') return false;
  // Reached only by the tool without a choice of its own. A film exactly as long as the wizard
  // allows stays in the foreground.
  return durationSec > WIZARD_VUDEZI_MAX_DURATION_SEC;
}

async function listImportable(): Promise<VudeziImportableTask[]> {
  const tasks = taskQueueService.getQueue({ type: 'video-vudezi', status: 'completed' });
  const importable = await Promise.all(tasks.filter((task) => !isDeleted(task)).map(toImportable));
  // An undefined becomes an empty list, which flatMap drops; the newest come first.
  return importable.flatMap((task) => task ?? []).sort((a, b) => b.completedAt - a.completedAt);
}

/** Nothing for a task without a brief that can still be read. */
async function toImportable({
  id,
  args,
  result,
  updatedAt,
}: BackgroundTask): Promise<VudeziImportableTask | undefined> {
  // The result is looked at first, as that needs no disk. The file is then really read, since it
  // may have gone after the task ended.
  if (!vudeziResultHasBrief(result) || !(await readBriefFromFile(vudeziBriefPathOf(result))))
    return undefined;
  // The name comes from the result, else from the task's label, else from the general one. A
  // duration that is no number becomes 0.
  return {
    taskId: id,
    videoName: textOf(result?.videoName) ?? textOf(args.label) ?? VUDEZI_TASK_LABEL,
    durationSec: typeof result?.durationSec === 'number' ? result.durationSec : 0,
    completedAt: updatedAt,
    hasBrief: true,
    videoPath: textOf(args.videoPath),
  };
}

/**
 * Asks for the place before it builds the document, so a closed dialog costs no work.
 */
async function exportReport({
  markdown,
  hookFrameUrls = [],
  videoName = '',
}: AskOf<'vudezi:exportReport'>): Promise<IpcFlat<{ path: string }>> {
  const report = markdown?.trim();
  if (!report) return refuse('vudezi.emptyReport');
  const { filePath } = await dialogs.saveFile({
    title: translateMain('vudezi.exportTitle'),
    defaultPath: vudeziReportFileName(videoName, report),
    filters: [{ name: translateMain('vudezi.wordFile'), extensions: ['docx'] }],
  });
  if (!filePath) return refuse('vudezi.exportCancelled', 'cancelled');
  const document = await exportVudeziReportToDocx(report, hookFrameUrls, videoName);
  const write = (path: string) => writeFileAtomic(path, document);
  // Capitals do not matter: "Film.DOCX" is written as chosen, while "film.v2" becomes
  // "film.v2.docx" in the same folder.
  if (/\.docx$/i.test(filePath)) {
    await write(filePath);
    return { success: true, path: filePath };
  }
  // With the ending it is another file, about which the dialog has asked nobody.
  const path = await putBesideOthers(dirname(filePath), `${basename(filePath)}.docx`, write);
  // The path really written, which may differ from the one chosen.
  return { success: true, path };
}
