/*
 * Shows the step at which a suspended run stands, marked as paused, with a button that resumes the
 * run by its project and id. While the call is under way the button is disabled. A failure becomes
 * a toast, and the button can then be pressed again.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { useTranslation } from '../../language';
import { resumeAssetGeneration, statusOfRun } from '../../stores';
import { Button, useToastStore } from '../../widgets';
import { labelKeyOfStep } from '../agentNames';
import { StatusDot } from '../StatusDot';
import { EpisodeName } from './EpisodeName';

/** A run that was stopped, or that the program's end has cut off, and the press with which it goes on. */
export function PausedRun({ run, kind }: { run: WorkflowRunSummary; kind: string | undefined }) {
  const { t } = useTranslation();
  const [isStarting, setStarting] = useState(false);
  // The kind of the project helps to find both the step and its label. A step without a label is
  // shown by its bare id.
  const { currentStep } = statusOfRun(run, kind);

  async function goOn(): Promise<void> {
    setStarting(true);
    try {
      await resumeAssetGeneration(run.projectId, run.id);
    } catch (error) {
      useToastStore.getState().addToast({ message: messageOf(error, t('chat.canvasReady.startFailed')) });
    }
    // The catch above swallows the error, so this line runs in either case and frees the button
    // for another try.
    setStarting(false);
  }

  return (
    <>
      <p className="pipeline-bar__work">
        <StatusDot look="awaiting" />
        <b className="tl-one-line">
          <EpisodeName />
          {t(labelKeyOfStep(currentStep, kind) ?? currentStep)}
        </b>
        <span className="pipeline-bar__status tl-one-line">{t('pipeline.overallPaused')}</span>
      </p>
      <Button disabled={isStarting} onClick={() => void goOn()}>
        {t('chat.canvasReady.resumeGenerate')}
      </Button>
    </>
  );
}
