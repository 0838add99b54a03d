/*
 * Gets a brief and a report into the draft in one of two ways: by running a breakdown of a chosen
 * film, or by importing an earlier one. The film lives in the tool store and the run in the run
 * store, both outliving this component, while the draft holds what the wizard keeps. A run is
 * started here and followed through its status; once it is done, an effect fetches the result and
 * copies it to the draft. Having a brief there hides the start button, the import card and the
 * errors of the run.
 */
import { useEffect, useRef, useState } from 'react';
import {
  type VudeziBrief,
  WIZARD_VUDEZI_GOALS,
  WIZARD_VUDEZI_MAX_DURATION_SEC,
} from '../../../../../common/breakdown';
import { messageOf } from '../../../../../common/errors';
import { useTranslation } from '../../../../language';
import {
  isVudeziRunning,
  openToolWindowByKey,
  useVideoVudeziToolStore,
  useVudeziRunStore,
} from '../../../../stores';
import { Button, Notice } from '../../../../widgets';
import { StepHeading } from '../../controls/StepHeading';
import { withAdopted } from '../../ProjectDraft';
import type { StepProps } from '../../StepProps';
import { ImportBriefCard } from './ImportBriefCard';
import { ReferenceVideo } from './ReferenceVideo';
import { RunProgress } from './RunProgress';
import { UploadCard } from './UploadCard';
import { VudeziBriefPreview } from './VudeziBriefPreview';
import './viralReplicate.css';

/**
 * Clears brief and report together, as both belong to the same film.
 */
const NO_RESULT = { vudeziBrief: undefined, reportMarkdown: '' };

/** The reference film: taken apart here, or its brief taken over from an earlier breakdown. */
export function ViralReplicateVudeziStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  const film = useVideoVudeziToolStore();
  const run = useVudeziRunStore();
  const [error, setError] = useState('');

  const { videoPath, vudeziBrief, reportMarkdown } = draft;
  const isRunning = isVudeziRunning(run);
  // A film whose length isn't known counts as 0 seconds, and so not as too long.
  const isTooLong = (film.videoInfo?.duration ?? 0) > WIZARD_VUDEZI_MAX_DURATION_SEC;
  const hasFailed = run.status === 'error' && !vudeziBrief;
  // An error from this step goes before that of the run, which matters only while there is no
  // brief.
  const problem = error || (hasFailed ? run.error || text('vudeziFailed') : '');

  async function attempt(work: () => Promise<unknown>, fallback: string): Promise<void> {
    setError('');
    // Rejections end here as a message, so callers may drop the promise. Every new attempt first
    // clears the message of the last one.
    await work().catch((reason) => setError(messageOf(reason, fallback)));
  }

  /** Another film, in place of whatever was known of the last one. */
  const takeFilm = (load: () => Promise<unknown>) =>
    void attempt(async () => {
      // The dialog was closed without a choice.
      if ((await load()) === false) return;
      // Reset only after loading, so that a closed dialog leaves the old result alone. It can't be
      // left out: with the status still 'done', clearing the brief would make isDone true and
      // bring back the result of the last film.
      run.reset();
      // Read afresh from the store, because film is the snapshot of a render from before the
      // loading.
      const path = useVideoVudeziToolStore.getState().videoPath ?? undefined;
      change({ videoPath: path, ...NO_RESULT });
    }, t('vudezi.unreadable'));

  // Applies the user's refusal to adopt optimizations to a brief that has just come in; otherwise
  // the brief stays as it was delivered.
  const withChoice = (brief: VudeziBrief) => (draft.adoptOptimizations ? brief : withAdopted(brief, false));

  // A run goes on without the wizard; its result is still there when the next one comes here.
  const takeResult = () =>
    attempt(async () => {
      const path = run.videoPath ?? videoPath;
      // The report of the run is kept before the brief is fetched, so it survives if the fetch
      // fails. The later patch leaves out whatever is missing and doesn't overwrite it with
      // nothing.
      if (run.reportMarkdown) change({ videoPath: path, reportMarkdown: run.reportMarkdown });
      if (!run.sessionId) return;
      const report = await film.getVudeziReport({ sessionId: run.sessionId });
      change({
        ...(report.brief && { vudeziBrief: withChoice(report.brief) }),
        ...(report.reportMarkdown && { reportMarkdown: report.reportMarkdown }),
      });
    }, text('vudeziFailed'));
  const latest = useRef(takeResult);
  // The effect depends on isDone alone, yet must work with the present draft and run. The ref
  // hands it the function of the latest render.
  latest.current = takeResult;
  // Becomes false again as soon as the brief is in the draft, so a result isn't taken twice. It is
  // true at once if the run finished while this step was not on screen.
  const isDone = run.status === 'done' && !vudeziBrief;
  useEffect(() => {
    if (isDone) void latest.current();
  }, [isDone]);

  const importBrief = (task: { taskId: string; videoPath?: string }) =>
    attempt(async () => {
      const report = await film.getVudeziReport({ taskId: task.taskId });
      // Both checks come before change, so a half import never reaches the draft. hasBreakdown
      // would not accept one without the other either.
      if (!report.brief) throw new Error(text('briefImportInvalid'));
      if (!report.reportMarkdown.trim()) throw new Error(text('reportImportInvalid'));
      change({
        ...(task.videoPath && { videoPath: task.videoPath }),
        vudeziBrief: withChoice(report.brief),
        reportMarkdown: report.reportMarkdown,
      });
      // Its brief is good without it.
      if (task.videoPath) await film.loadVideoFromPath(task.videoPath).catch(() => undefined);
    }, text('briefImportInvalid'));

  const openTool = () => void openToolWindowByKey('openKeyframeExtractor');
  // The window may have been closed and opened again meanwhile.
  const shownPath = videoPath ?? (isRunning ? run.videoPath : null);
  // A film that is too long loses its start button and gets a notice leading to the tool, but a
  // brief can still be imported for it. While a run is going on, the film can't be changed and
  // importing is not offered.
  return (
    <>
      <StepHeading title={text('vudeziStep.title')} text={text('vudeziStep.desc')} />
      {shownPath ? (
        <ReferenceVideo path={shownPath}>
          {!vudeziBrief && !isRunning && !isTooLong && (
            <Button
              tone="primary"
              onClick={() => {
                setError('');
                // An earlier try may have left a report without a brief; it must not stand beside
                // the new run.
                change(NO_RESULT);
                void run.start({ videoPath: shownPath, goals: WIZARD_VUDEZI_GOALS, source: 'wizard' });
              }}
            >
              {text('startVudezi')}
            </Button>
          )}
          <Button disabled={isRunning} onClick={() => takeFilm(async () => film.resetVideo())}>
            {text('changeVideo')}
          </Button>
        </ReferenceVideo>
      ) : (
        <UploadCard
          onChoose={() => takeFilm(film.chooseVideo)}
          onDrop={(file) => takeFilm(() => film.loadVideoFromDrop(file))}
        />
      )}
      {shownPath && isTooLong && !vudeziBrief && !isRunning && (
        <Notice tone="warning">
          <span>
            {t('createProject.viralReplicate.vudeziTooLong', { sec: WIZARD_VUDEZI_MAX_DURATION_SEC })}
          </span>
          <Button onClick={openTool}>{text('openVudeziTool')}</Button>
        </Notice>
      )}
      {problem && (
        <Notice tone="danger">
          <span>{problem}</span>
          {/* The settings lie under the wizard, and over that tool. */}
          {!error && run.needsSpeechModel && (
            <Button onClick={() => void openToolWindowByKey('openAsrTool')}>{text('openAsrTool')}</Button>
          )}
        </Notice>
      )}
      {!vudeziBrief && !isRunning && run.limitations && <Notice tone="warning">{run.limitations}</Notice>}
      {isRunning && <RunProgress />}
      {vudeziBrief && <VudeziBriefPreview brief={vudeziBrief} report={reportMarkdown} />}
      {!vudeziBrief && !isRunning && (
        <ImportBriefCard isCompact={!!shownPath} onImport={importBrief} onOpenTool={openTool} />
      )}
    </>
  );
}
