/*
 * Shows one scene as a card: its picture or playing film, a slider for the keyframe, and its
 * times. It keeps no choice of its own; clicks and slider moves go out through `verbs` with the
 * card's index and come back as a changed `scene`. A click toggles the scene unless something on
 * the way stops it, as the slider and the tools on the picture do. The checkbox has no handler,
 * because its click, also from the keyboard, rises to the card.
 */
import { Check, Play, Scissors, Square } from 'lucide-react';
import { memo, useRef } from 'react';
import { useTranslation } from '../../language';
import { ScenePreview } from './ScenePreview';
import { formatSceneTime, isSplittable, pictureOf, type Scene } from './scenes';
import { useFramePicture } from './useFramePicture';

/** What can be done with the cards; the same functions for as long as the list stands. */
export interface SceneVerbs {
  toggle(index: number): void;
  /**
   * `frame` is in seconds of the film, not of the scene.
   */
  moveFrame(index: number, frame: number): void;
  split(index: number): void;
  /** Nothing ends the preview. */
  play(index: number | undefined): void;
}

interface SceneCardProps {
  scene: Scene;
  index: number;
  /** Where its film plays; empty when it cannot. */
  videoUrl: string;
  /**
   * Puts the film in place of the picture and takes the split tool away.
   */
  isPlaying: boolean;
  isLocked: boolean;
  verbs: SceneVerbs;
}

/** A scene on the contact sheet. Its tools come with the pointer or the focus. */
export const SceneCard = memo(function SceneCard(props: SceneCardProps) {
  const { scene, index, videoUrl, isPlaying, isLocked, verbs } = props;
  const { t } = useTranslation();
  const { start, end, frame, isChosen } = scene;
  // The slider counts from the scene's start: for a scene from 4 to 8 with its keyframe at 5.5 it
  // runs from 0 to 4 and stands at 1.5. Its handler adds `start` again.
  const length = end - start;
  const card = useRef<HTMLLIElement>(null);
  // The exact frame comes late, after the slider has rested and the card has been seen. Until then
  // the nearest thumbnail stands in, and a scene without thumbnails shows a text.
  const picture = useFramePicture(card, frame) ?? pictureOf(scene)?.thumbnailUrl;
  const name = t('keyframes.scene', { number: index + 1 });
  const stopLabel = t(isPlaying ? 'keyframes.stop' : 'keyframes.play');
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: its mark takes the keys
    <li
      ref={card}
      className="scene-card"
      data-chosen={isChosen || undefined}
      onClick={() => verbs.toggle(index)}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only keeps the presses of its tools from the card */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
      <div
        className="scene-card__picture"
        onClick={(event) => isTool(event.target) && event.stopPropagation()}
      >
        <span className="tl-thumbnail">
          {isPlaying ? (
            <ScenePreview
              url={videoUrl}
              picture={picture}
              start={start}
              end={end}
              onBroken={() => verbs.play(undefined)}
            />
          ) : picture ? (
            <img src={picture} alt="" loading="lazy" draggable={false} data-loaded="" />
          ) : (
            <small>{t('keyframes.noPicture')}</small>
          )}
        </span>
        {videoUrl && (
          <button
            type="button"
            className="scene-card__tool scene-card__tool--play"
            title={stopLabel}
            aria-label={stopLabel}
            onClick={() => verbs.play(isPlaying ? undefined : index)}
          >
            {isPlaying ? <Square size={12} /> : <Play size={14} />}
          </button>
        )}
        {!isLocked && !isPlaying && isSplittable(scene) && (
          <button
            type="button"
            className="scene-card__tool scene-card__tool--split"
            title={t('keyframes.splitHint')}
            aria-label={t('keyframes.split')}
            onClick={() => verbs.split(index)}
          >
            <Scissors size={14} />
          </button>
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a checkbox of the browser cannot lie on a picture */}
      <button
        type="button"
        role="checkbox"
        className="tl-checkbox__box"
        aria-checked={isChosen}
        data-state={isChosen ? 'checked' : 'unchecked'}
        aria-label={name}
      >
        {isChosen && <Check size={14} />}
      </button>
      <input
        type="range"
        min={0}
        max={length}
        step={0.1}
        value={frame - start}
        aria-label={t('keyframes.frame', { number: index + 1 })}
        onClick={(event) => event.stopPropagation()}
        onChange={({ target }) => verbs.moveFrame(index, start + target.valueAsNumber)}
      />
      <div className="scene-card__facts tl-figures">
        <b>{name}</b>
        <span>
          {formatSceneTime(start)} - {formatSceneTime(end)}
        </span>
      </div>
      <div className="scene-card__facts scene-card__facts--slider tl-figures">
        {[0, length / 2, length].map((time) => (
          <span key={time}>{formatSceneTime(time)}</span>
        ))}
      </div>
    </li>
  );
});

/**
 * A press often lands on the icon inside a button, hence `closest`. The test is for `Element`
 * because an SVG icon is no `HTMLElement`. Clicks beside the tools give false and go on to toggle
 * the card.
 */
const isTool = (target: EventTarget) => target instanceof Element && target.closest('button') !== null;
