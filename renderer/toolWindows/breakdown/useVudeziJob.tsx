/*
 * Turns the state of the breakdown run into the parts a tool window shows: a card, and at times a
 * head, a result and a foot. The film comes from the tool store and the run from the run store;
 * only the wish and the model are kept here. `start` hands these to the run store, whose status
 * then decides what the card holds: fields, progress, a notice of submission or a check mark. The
 * right side follows the same status, with the growing text during a run and the report with its
 * actions after it.
 */
import { Check, FileText } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { VUDEZI_GOALS, WIZARD_VUDEZI_MAX_DURATION_SEC } from '../../../common/breakdown';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { isVudeziRunning, useVideoVudeziToolStore, useVudeziRunStore } from '../../stores';
import { Button, Notice } from '../../widgets';
import { type JobParts, ToolJob, ToolProgress } from '../frame';
import { ReportActions } from './ReportActions';
import { ReportText } from './ReportText';
import { VudeziFields, type VudeziWish } from './VudeziFields';
import { VudeziSteps } from './VudeziSteps';
import { WritingText } from './WritingText';

/**
 * The goals are copied into a new array, so the wish does not share the constant's own list.
 */
const EVERYTHING: VudeziWish = { goals: [...VUDEZI_GOALS], isBackground: false };

/** The breakdown: what it is asked for, how it goes, and its report. */
export function useVudeziJob({ isOpen, onOpen }: { isOpen: boolean; onOpen: () => void }): JobParts {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { videoPath, videoInfo } = useVideoVudeziToolStore();
  const run = useVudeziRunStore();
  const [wish, setWish] = useState(EVERYTHING);
  const [model, setModel] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: each film begins with everything
  useEffect(() => setWish(EVERYTHING), [videoPath]);

  const isRunning = isVudeziRunning(run);
  // A run that is done but whose report is blank does not count as finished, so the card falls
  // back to its fields.
  const isFinished = run.status === 'done' && run.reportMarkdown.trim() !== '';
  // A film of unknown length counts as 0 and so as not long. One of exactly the maximum is not
  // long either.
  const isLong = (videoInfo?.duration ?? 0) > WIZARD_VUDEZI_MAX_DURATION_SEC;

  // Without a goal nothing is started; the reason goes into the run store and comes back as
  // `run.error`, shown above the fields.
  function start(): void {
    if (wish.goals.length === 0) {
      run.fail(t('vudezi.noGoal'));
      return;
    }
    // Filtering the full list puts the goals back in its order, whatever order they were pressed
    // in.
    const goals = VUDEZI_GOALS.filter((goal) => wish.goals.includes(goal));
    // Length is not looked at here: a long film is sent as 'auto' unless the background was
    // chosen.
    const runMode = wish.isBackground ? 'background' : 'auto';
    void run.start({ videoPath: videoPath ?? '', goals, model, source: 'tool', runMode });
  }

  function cancel(): void {
    run.cancel().catch((reason) => run.fail(messageOf(reason, t('vudezi.cancelFailed'))));
  }

  const problem = run.error && (
    <>
      <Notice tone="danger">{run.error}</Notice>
      {run.needsSpeechModel && (
        <Button onClick={() => navigate('/settings', { state: { section: 'localAsr' } })}>
          {t('tools.window.openSettings')}
        </Button>
      )}
    </>
  );
  // The order of the cases matters. A run at work, submitted or finished is shown before the film
  // is asked about, so it stays visible when `videoPath` is empty. `problem` appears only in the
  // last two cases: alone in a closed card, above the fields in an open one.
  let state: ReactNode;
  let body: ReactNode;
  if (isRunning) {
    state = `${run.progress}%`;
    body = (
      <ToolProgress
        label={t('vudezi.breakdown')}
        share={run.progress / 100}
        onCancel={cancel}
        failures={isOpen ? [] : run.failures}
      >
        {isOpen ? <VudeziSteps withBrief={wish.goals.includes('full')} /> : run.progressMessage}
      </ToolProgress>
    );
  } else if (run.status === 'submitted') {
    body = (
      <>
        <p className="breakdown-submitted">{t('vudezi.submittedBackground')}</p>
        <Button onClick={() => void run.openMemoryMediaTasks()}>{t('vudezi.openMediaTasks')}</Button>
      </>
    );
  } else if (isFinished) {
    state = <Check size={16} />;
  } else if (!videoPath) {
    state = t('vudezi.noVideo');
  } else if (!isOpen) {
    body = problem;
  } else {
    body = (
      <>
        {problem}
        <VudeziFields
          wish={wish}
          onWish={(changes) => setWish({ ...wish, ...changes })}
          model={model}
          onModel={setModel}
          isLong={isLong}
          onStart={start}
        />
      </>
    );
  }

  // A finished report is enough to keep the card usable without a film; otherwise a missing film
  // closes and disables it.
  const card = (
    <ToolJob
      icon={<FileText size={20} />}
      sense="words"
      name={t('vudezi.breakdown')}
      state={state}
      isOpen={isOpen && (!!videoPath || isFinished)}
      onOpen={onOpen}
      waits={!videoPath && !isFinished}
    >
      {body}
    </ToolJob>
  );

  if (isFinished) {
    return {
      card,
      head: <h2>{t('vudezi.report')}</h2>,
      result: <ReportText />,
      foot: <ReportActions />,
    };
  }
  // Until the first text arrives there is only the card, so no empty log takes the right side.
  if (!isRunning || !run.streamText) return { card };
  return {
    card,
    head: (
      <>
        <h2>{t('vudezi.log')}</h2>
        <span>{run.progressMessage}</span>
      </>
    ),
    result: <WritingText text={run.streamText} />,
  };
}
