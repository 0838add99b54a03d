import { Clapperboard } from 'lucide-react';
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import { nameOfAddress } from '../../../common/paths';
import type { VideoQueueItem } from '../../../common/tasks';
import type { ToolRoute } from '../../../common/toolWindows';
import { hasHostedService } from '../../hasHostedService';
import { t, useTranslation } from '../../language';
import { Button, FieldError, LeftOut } from '../../widgets';
import { ToolWindow } from '../frame';
import { SourcePreview } from './SourcePreview';
import { type ShownResult, shownResult } from './shownResult';
import { AskForInput, ToolInput, type ToolInputText } from './ToolInput';
import { ResultActions, ToolResult } from './ToolResult';
import { ToolTaskHistory } from './ToolTaskHistory';
import { type FilePicker, takeDropped } from './usePickedFile';
import './videoTools.css';

interface VideoToolWindowProps {
  route: ToolRoute;
  /** Newest first. */
  tasks: readonly VideoQueueItem[];
  inputs: (ToolInputText & {
    kind: 'film' | 'picture' | 'sound';
    picker: FilePicker<unknown>;
    facts?: ReactNode;
    /** Takes the place of the input at the left. */
    field?: (state: { isAskedInMiddle: boolean }) => ReactNode;
    /** It does not ask for itself in the middle. */
    isGiven?: boolean;
  })[];
  /** Nothing can be changed while it is sent and made. */
  isBusy: boolean;
  /** The fields, the model, and the way to start; `isMain` says whether starting is the one thing to do next. */
  form: (state: { isMain: boolean }) => ReactNode;
  merged?: { url: string; at: number };
  /** Parts of a long film are missing: to make them comes before what can be done with the others. */
  isUnfinished?: boolean;
  /** Stands under the film: the parts of a long one. */
  parts?: (showPart: (taskId: string) => void) => ReactNode;
  onReset: () => void;
}

/**
 * The window of a tool that makes films. A tool adds its fields, its limits and its order. Their sources travel by the
 * account's storage.
 */
export function VideoToolWindow(props: VideoToolWindowProps) {
  if (hasHostedService()) return <Tool {...props} />;
  return (
    <ToolWindow route={props.route} input={null}>
      <LeftOut room="filmTools" icon={<Clapperboard />} />
    </ToolWindow>
  );
}

function Tool(props: VideoToolWindowProps) {
  const { route, tasks, inputs, isBusy, merged, isUnfinished = false, parts } = props;
  useTranslation();
  const [isHistoryOpen, setHistoryOpen] = useState(false);
  const [chosenId, setChosenId] = useState<string>();
  const [leftAt, setLeftAt] = useState(0);
  const [refused, setRefused] = useState('');
  // Whoever starts another film waits for that one.
  useEffect(() => {
    if (isBusy) setChosenId(undefined);
  }, [isBusy]);

  const result = shownResult({ tasks, merged, chosenId, leftAt });
  const missing = inputs.filter(({ picker, isGiven }) => !picker.file && !isGiven);
  const partList = parts?.(setChosenId);

  return (
    <ToolWindow
      route={route}
      actions={
        <Button tone="quiet" aria-expanded={isHistoryOpen} onClick={() => setHistoryOpen(!isHistoryOpen)}>
          {t(isHistoryOpen ? 'tools.video.hideHistory' : 'tools.video.history')}
        </Button>
      }
      onFiles={(paths) => {
        if (!isBusy)
          setRefused(
            takeDropped(
              paths,
              inputs.map(({ picker }) => picker),
            ),
          );
      }}
      input={
        <>
          {inputs.map(({ field, ...input }) => (
            <Fragment key={input.label}>
              {field ? (
                field({ isAskedInMiddle: !result })
              ) : (
                <ToolInput {...input} disabled={isBusy} isAskedInMiddle={!result} />
              )}
            </Fragment>
          ))}
          <FieldError>{refused}</FieldError>
          {props.form({ isMain: !result?.url || isUnfinished })}
        </>
      }
      head={
        result && (
          <>
            <h2>{titleOf(result)}</h2>
            <span className="tl-one-line">{result.url && nameOfAddress(result.url)}</span>
          </>
        )
      }
      foot={
        result && (
          <ResultActions
            result={result}
            hasMerged={merged !== undefined}
            isMain={!isUnfinished}
            onBack={() => setChosenId(undefined)}
            onAgain={() => {
              setLeftAt(Date.now());
              props.onReset();
            }}
          />
        )
      }
    >
      <div className="tool-stage" data-history={isHistoryOpen || undefined}>
        <div className="tool-stage__main">
          {result ? (
            <ToolResult result={result} hasMore={!!partList} />
          ) : missing.length > 0 ? (
            <div className="tool-stage__asks">
              {missing.map((input) => (
                <AskForInput key={input.label} {...input} />
              ))}
            </div>
          ) : (
            <SourcePreview inputs={inputs} hasMore={!!partList} />
          )}
          {partList}
        </div>
        {isHistoryOpen && <ToolTaskHistory tasks={tasks} selectedId={chosenId} onSelect={setChosenId} />}
      </div>
    </ToolWindow>
  );
}

function titleOf({ url, task }: ShownResult): string {
  const part = task?.segmentBatch;
  if (!part) return t(url && !task ? 'tools.video.merged' : 'tools.video.result');
  const total = part.wish ? part.wish.borders.length - 1 : part.segmentTotal;
  return t('tools.videoSegment.segmentLabel', { index: part.segmentIndex + 1, total });
}
