/*
 * Gathers a film, a picture, a prompt and the tool's own choices into one order and sends it whole
 * or in parts. The film's length decides the way: `needsSegmentation` compares it with
 * `maxSegmentSec`, and the form then offers either `StartButton`, which calls `generate`, or
 * `PartsStart`, which works through the planner and `generateBatch`. Both ways draw on the same
 * order and the same task list, and while either is sending, the fields are locked.
 */
import { Film, Image } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { TaskStarted } from '../../../bridge/requests/tasks';
import type { SegmentBatchAnswer, SegmentPlan } from '../../../bridge/requests/videos';
import { needsSegmentation } from '../../../common/generation';
import type { ToolRoute } from '../../../common/toolWindows';
import { useTranslation } from '../../language';
import { Field, TextArea } from '../../widgets';
import { formatClipDuration } from './formats';
import { ModelLine } from './ModelLine';
import { usePickedFilm, usePickedPicture } from './mediaPickers';
import { StartButton } from './StartButton';
import { PartsStart } from './segments/PartsStart';
import { SegmentPanel } from './segments/SegmentPanel';
import { useSegmentPlanner } from './segments/useSegmentPlanner';
import { useToolModel } from './useToolModel';
import { useToolRun } from './useToolRun';
import { useToolTasks } from './useToolTasks';
import { VideoToolWindow } from './VideoToolWindow';

/** What every order of these tools names. */
interface SourceOrder {
  videoPath: string;
  imagePath: string;
  prompt: string;
  model: string;
}

/**
 * `Choices` is whatever a tool asks for beyond film, picture, prompt and model; the caller holds
 * that state and draws its fields, and here it is only merged into the order.
 */
interface SourceFilmToolProps<Choices extends object> {
  route: ToolRoute;
  /** By which the tool knows its tasks. */
  taskLabel: string;
  /** The part of the string table with its own words. */
  texts: string;
  model: string;
  /** Seconds of source that it takes at a time. */
  maxSegmentSec: number;
  choices: Choices;
  /** Whether the choices can be ordered. */
  isValid?: (isInParts: boolean) => boolean;
  /** The fields of the choices. */
  fields: (state: { disabled: boolean; isInParts: boolean }) => ReactNode;
  /** Hears the length of a source when it is known. */
  onSource?: (seconds: number) => void;
  generate(order: SourceOrder & Choices): Promise<TaskStarted>;
  /**
   * The same order with the plan of its segments added, for a source that is too long for one go.
   */
  generateBatch(order: SourceOrder & Choices & SegmentPlan): Promise<SegmentBatchAnswer>;
}

/** The window of a tool that makes a film from another one, a picture and a sentence. */
export function SourceFilmTool<Choices extends object>(props: SourceFilmToolProps<Choices>) {
  const { maxSegmentSec, texts, isValid = () => true } = props;
  const { t } = useTranslation();
  const film = usePickedFilm();
  const picture = usePickedPicture();
  const [prompt, setPrompt] = useState('');
  const model = useToolModel(props.model, t(`${texts}.noModel`));
  const { tasks, isAnyActive } = useToolTasks(props.taskLabel);
  // The key changes with either file. A missing path joins as nothing: a film `a.mp4` without a
  // picture gives `a.mp4,`.
  const run = useToolRun(tasks, [film.file?.path, picture.file?.path].join());

  // Stays 0 until the length is known, and 0 holds back both the single start and the report to
  // `onSource`.
  const duration = film.file?.facts?.duration ?? 0;
  // The ref holds the callback of the latest render, so a caller may pass a new function each time
  // without the effect below running again.
  const latestOnSource = useRef(props.onSource);
  latestOnSource.current = props.onSource;
  const path = film.file?.path;
  useEffect(() => {
    // With the path among the dependencies, a second film of exactly the same length is reported
    // as well.
    if (path && duration > 0) latestOnSource.current?.(duration);
  }, [path, duration]);

  // The choices are spread first, so a field of the same name among them cannot replace the four
  // set here. The prompt is trimmed, which makes one of mere spaces count as empty further down.
  const order = {
    ...props.choices,
    videoPath: path ?? '',
    imagePath: picture.file?.path ?? '',
    prompt: prompt.trim(),
    model: props.model,
  };
  const isInParts = needsSegmentation(duration, maxSegmentSec);
  // Says nothing about the film: `StartButton` adds its own test for a known length and no film
  // error, and the planner is given path and length itself.
  const isFilled = order.imagePath !== '' && order.prompt !== '' && model.isAvailable && isValid(isInParts);
  // Planning in parts is disabled while the form is incomplete, a task of this tool is active or a
  // single order is being sent.
  const planner = useSegmentPlanner({
    maxSegmentSec,
    videoPath: path,
    videoDuration: duration,
    tasks,
    disabled: !isFilled || isAnyActive || run.isBusy,
    request: order,
    generateBatch: props.generateBatch,
  });
  const { batch } = planner;
  // Empty when nothing else runs; the start button gets `undefined` in place of the empty text.
  const busyHint = isAnyActive ? t('tools.video.othersBusy') : '';
  // Covers only the sending. Active tasks are left out, so the next prompt can be written while
  // they run, though the hint is shown.
  const isBusy = run.isBusy || planner.isSubmitting;

  return (
    <VideoToolWindow
      route={props.route}
      tasks={tasks}
      merged={batch.merged}
      isUnfinished={planner.isUnfinished}
      isBusy={isBusy}
      onReset={run.reset}
      inputs={[
        {
          kind: 'film',
          picker: film,
          label: t('tools.video.referenceVideo'),
          ask: t('tools.video.chooseVideo'),
          hint: t('tools.videoSegment.refVideoHintLong', { max: maxSegmentSec }),
          change: t('tools.video.changeVideo'),
          Icon: Film,
          facts:
            duration > 0 &&
            [
              t('tools.video.duration', { duration: formatClipDuration(duration) }),
              ...(isInParts ? [t('tools.video.willSplit')] : []),
            ].join(' · '),
        },
        {
          kind: 'picture',
          picker: picture,
          label: t('tools.video.referenceImage'),
          ask: t('tools.video.chooseImage'),
          hint: t('tools.video.imageHint'),
          change: t('tools.video.changeImage'),
          Icon: Image,
        },
      ]}
      form={({ isMain }) => (
        <>
          <Field label={t(`${texts}.prompt`)}>
            <TextArea
              rows={3}
              value={prompt}
              placeholder={t(`${texts}.promptPlaceholder`)}
              disabled={isBusy}
              onChange={({ target }) => setPrompt(target.value)}
            />
          </Field>
          {props.fields({ disabled: isBusy, isInParts })}
          <ModelLine {...model} />
          {isInParts ? (
            <PartsStart
              planner={planner}
              isMain={isMain}
              durationSec={duration}
              maxSegmentSec={maxSegmentSec}
              busyHint={busyHint}
            />
          ) : (
            <StartButton
              run={run}
              isMain={isMain}
              isReady={isFilled && !film.error && duration > 0}
              waits={busyHint || undefined}
              sendingText={t('tools.video.checking')}
              submittedText="tools.video.submitted"
              onStart={() => void run.send(() => props.generate(order))}
            />
          )}
        </>
      )}
      parts={
        planner.isPanelOpen
          ? (showPart) => (
              <SegmentPanel
                planner={planner}
                url={film.file?.url ?? ''}
                busyHint={busyHint}
                onPreview={showPart}
              />
            )
          : undefined
      }
    />
  );
}
