/*
 * Builds what the tool window shows for the keyframe job: a card with the controls and, once there
 * are scenes, a heading, the contact sheet and a foot. `useScenes` holds the stage, the scenes and
 * the errors, and its one result is handed to the parts, so they all follow the same state. The
 * chosen sensitivity goes into `analyse`; while that runs, the card shows progress and the scenes
 * are out of sight. Afterwards the foot is the export bar, until the stage "done" puts the saved
 * note in its place.
 */
import { Images } from 'lucide-react';
import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { Pills } from '../../panels';
import { useVideoVudeziToolStore } from '../../stores';
import { Button, FieldError, FieldGroup, Notice, ToneIcon } from '../../widgets';
import { type JobParts, ToolJob, ToolPath, ToolProgress } from '../frame';
import { explainUnwritten } from './explainUnwritten';
import { SceneCard, type SceneVerbs } from './SceneCard';
import { KEYFRAME_SENSITIVITY_OPTIONS, type Scenes, type Sensitivity, useScenes } from './useScenes';
import './keyframes.css';

/**
 * The pills stand in the order of the table's keys. `Object.keys` is typed as plain strings, hence
 * the cast.
 */
const SENSITIVITIES = Object.keys(KEYFRAME_SENSITIVITY_OPTIONS) as Sensitivity[];

/** The card "关键帧导出": finds the scenes of the film and writes the best frame of each into a folder. */
export function useKeyframeJob({ isOpen, onOpen }: { isOpen: boolean; onOpen: () => void }): JobParts {
  const { t } = useTranslation();
  const { videoPath } = useVideoVudeziToolStore();
  const [sensitivity, setSensitivity] = useState<Sensitivity>('medium');
  const work = useScenes();
  const { stage, scenes, progress, progressLabel, error } = work;
  const isAnalysing = stage === 'analyzing';
  // A new analysis takes the scenes from view, whatever the list still holds.
  const hasScenes = scenes.length > 0 && !isAnalysing;
  const chosen = scenes.filter(({ isChosen }) => isChosen).length;

  // The later lines win: a missing film over the percentage, the percentage over the number of
  // scenes. A progress of 0.426 reads "43%".
  let state = hasScenes ? String(scenes.length) : '';
  if (isAnalysing) state = `${Math.round(progress * 100)}%`;
  if (!videoPath) state = t('vudezi.noVideo');
  // What became of an export stands beside its button, as long as that can be seen.
  const problem = error && (!hasScenes || !isOpen) && (
    <Notice tone="danger">{explainUnwritten(error, t).join(' ')}</Notice>
  );

  const card = (
    <ToolJob
      icon={<Images size={20} />}
      sense="seen"
      name={t('vudezi.keyframes')}
      state={state}
      isOpen={isOpen && !!videoPath}
      onOpen={onOpen}
      waits={!videoPath}
    >
      {isAnalysing ? (
        <ToolProgress label={t('keyframes.analysing')} share={progress} onCancel={work.cancel}>
          {progressLabel}
        </ToolProgress>
      ) : !isOpen || !videoPath ? (
        problem
      ) : (
        <>
          {problem}
          <FieldGroup label={t('keyframes.sensitivity')}>
            <div className="goal-pills">
              <Pills<Sensitivity>
                label={t('keyframes.sensitivity')}
                value={sensitivity}
                options={SENSITIVITIES.map((value) => ({
                  value,
                  label: t(`keyframes.sensitivities.${value}`),
                }))}
                onChange={setSensitivity}
              />
            </div>
          </FieldGroup>
          <Button
            size="large"
            tone={hasScenes ? 'plain' : 'primary'}
            disabled={stage === 'exporting'}
            onClick={() => void work.analyse(sensitivity)}
          >
            {t('keyframes.analyse')}
          </Button>
        </>
      )}
    </ToolJob>
  );
  // Without scenes there is neither heading, result nor foot, also during an analysis.
  if (!hasScenes) return { card };
  return {
    card,
    head: (
      <>
        <h2>{t('keyframes.found', { count: scenes.length })}</h2>
        <span className="tl-figures">{t('keyframes.chosen', { chosen, count: scenes.length })}</span>
      </>
    ),
    result: <SceneGrid work={work} />,
    foot: stage === 'done' ? <Exported work={work} /> : <ExportBar work={work} chosen={chosen} />,
  };
}

function SceneGrid({ work }: { work: Scenes }) {
  const { getVideoUrl, videoInfo } = useVideoVudeziToolStore();
  // The index of the one scene that plays. Starting another replaces it, so two previews never run
  // side by side.
  const [playing, setPlaying] = useState<number>();
  // `SceneCard` is memoised, which helps only if its `verbs` stay the same object. They are
  // therefore made once and reach the current `work` through this ref.
  const latest = useRef(work);
  // Without a dependency list this runs after each render, so a click finds the newest `work`.
  useEffect(() => {
    latest.current = work;
  });
  const verbs = useMemo<SceneVerbs>(
    () => ({
      // Looks up `latest.current` at the time of the click; passing `work.toggle` itself would tie
      // the cards to the first render.
      toggle: (index) => latest.current.toggle(index),
      moveFrame: (index, frame) => latest.current.moveFrame(index, frame),
      split(index) {
        // A split moves the scenes behind it up by one: after splitting 1, the former 3 is 4, and
        // a playing index of 3 would mean another scene.
        setPlaying(undefined);
        latest.current.split(index);
      },
      play: setPlaying,
    }),
    [],
  );
  // Without information on the film both are 0, which counts as not upright.
  const { width = 0, height = 0 } = videoInfo ?? {};
  // Only upright films need their own ratio: 1080×1920 gives 0.5625. `CSSProperties` knows no
  // custom properties, hence the cast.
  const style =
    height > width ? ({ '--scene-ratio': width / height, '--scene-width': '136px' } as CSSProperties) : {};
  // The start serves as key, so after a split the first half keeps the card of the old scene, the
  // second gets a new one, and those behind keep theirs although their index has changed.
  return (
    <ul className="scene-grid" style={style}>
      {work.scenes.map((scene, index) => (
        <SceneCard
          key={scene.start}
          scene={scene}
          index={index}
          videoUrl={getVideoUrl()}
          isPlaying={playing === index}
          isLocked={work.stage !== 'ready'}
          verbs={verbs}
        />
      ))}
    </ul>
  );
}

/**
 * An error takes the place of the folder's path. While an export runs the buttons stay in view but
 * are disabled, and the main one also needs at least one chosen scene.
 */
function ExportBar({ work, chosen }: { work: Scenes; chosen: number }) {
  const { t } = useTranslation();
  const isExporting = work.stage === 'exporting';
  return (
    <>
      <Button disabled={isExporting} onClick={() => work.chooseAll(true)}>
        {t('keyframes.chooseAll')}
      </Button>
      <Button disabled={isExporting} onClick={() => work.chooseAll(false)}>
        {t('keyframes.chooseNone')}
      </Button>
      {work.error ? (
        <FieldError>{explainUnwritten(work.error, t).join(' ')}</FieldError>
      ) : (
        work.folder && <ToolPath path={work.folder} />
      )}
      <Button
        tone="primary"
        size="main"
        disabled={isExporting || chosen === 0}
        onClick={() => void work.export()}
      >
        {isExporting ? t('keyframes.exporting') : t('keyframes.export', { count: chosen })}
      </Button>
    </>
  );
}

/**
 * Stands at the foot after an export. Frames that could not be written are told below the note, a
 * line for each reason; an empty `unwritten` gives no lines.
 */
function Exported({ work }: { work: Scenes }) {
  const { t } = useTranslation();
  return (
    <>
      <div className="saved-note" role="status">
        <div>
          <ToneIcon tone="success" />
          <b>{t('keyframes.exported')}</b>
          <span className="tl-one-line">{t('keyframes.saved')}</span>
          <ToolPath path={work.folder} />
        </div>
        {explainUnwritten(work.unwritten, t).map((line) => (
          <div key={line} role="alert">
            {line}
          </div>
        ))}
      </div>
      <Button onClick={work.goOn}>{t('keyframes.goOn')}</Button>
    </>
  );
}
