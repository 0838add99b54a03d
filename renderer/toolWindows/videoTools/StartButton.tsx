import { useTranslation } from '../../language';
import { Button, FieldError } from '../../widgets';
import { ToolProgress } from '../frame';
import type { ToolRun } from './useToolRun';

interface StartButtonProps {
  run: ToolRun;
  isMain: boolean;
  isReady: boolean;
  /** Why nothing can be started now: it takes the place of the name. */
  waits?: string;
  sendingText: string;
  /** Takes the beginning of the task's id. */
  submittedText: string;
  /** Tells that the film is there. */
  doneText?: string;
  onStart: () => void;
}

/** Starts the order; its progress, and what went wrong, stand in the same place. */
export function StartButton(props: StartButtonProps) {
  const { run, isMain, isReady, waits, sendingText, submittedText, onStart } = props;
  const { t } = useTranslation();
  const { followed, followedId } = run;
  const cancel = followed && (() => void appBridge.video.cancel({ taskId: followed.id }));
  return (
    <div className="tool-window__start">
      {run.isBusy ? (
        <ToolProgress
          label={run.isSending ? sendingText : t('tools.video.generating')}
          onCancel={run.isWorking ? cancel : undefined}
        >
          {run.isSending ? sendingText : t(submittedText, { id: followedId.slice(0, 8) })}
        </ToolProgress>
      ) : (
        <Button
          tone={isMain ? 'primary' : 'plain'}
          size="main"
          disabled={!isReady || waits !== undefined}
          onClick={onStart}
        >
          {waits ?? t('tools.video.start')}
        </Button>
      )}
      {run.isDone && props.doneText && <p role="status">{props.doneText}</p>}
      <FieldError>{run.error}</FieldError>
    </div>
  );
}
