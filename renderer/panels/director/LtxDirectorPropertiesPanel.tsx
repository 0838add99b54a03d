/*
 * Shows and changes what applies to a director's film as a whole: the global prompt, duration,
 * frame rate, frame size and resize method, next to the finished film. Values are read from the
 * node's data and changes go back through `onUpdate`. Duration and frame rate are bound up with
 * the timeline, so their handlers work out scalars and timeline together and send both in one
 * patch. The frame shown comes from `ltxDirectorOutputSize`, which falls back on the project's
 * ratio.
 */
import type { CanvasNodeData } from '../../../common/canvas';
import {
  directorScalarsOf,
  findSegmentWithPipe,
  isDirectorGenerateReady,
  LTX_RESIZE_METHODS,
  LTX_SCALAR_LIMITS,
  rescaleDirectorFrameRate,
  setDirectorDurationSeconds,
  syncNormalRange,
} from '../../../common/generation';
import {
  type AspectRatio,
  nearestAspectRatio,
  type Resolution,
  resolutionClassOf,
  resolveVideoSize,
} from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { selectAspectRatio, useProjectStore } from '../../stores';
import { Notice, NumberField, Select } from '../../widgets';
import { FormLabel, PromptField, Setting, Settings, StorageNote, usePrompt } from '../fields';
import { FrameSettings } from '../fields/FrameSettings';
import { FilmResult } from '../film/FilmResult';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';

/** Largest first. */
const LTX_DIRECTOR_RESOLUTIONS = ['720p', '480p'] as const satisfies Resolution[];
/**
 * The left side is the value stored in the node, the right side the end of its translation key.
 * The type covers the whole list of methods, so one added there without a key here does not
 * compile.
 */
const RESIZE_METHOD_KEYS: Record<(typeof LTX_RESIZE_METHODS)[number], string> = {
  'maintain aspect ratio': 'maintainAspectRatio',
  'stretch to fit': 'stretchToFit',
  pad: 'pad',
  'pad green': 'padGreen',
  crop: 'crop',
};

/** What holds for the whole film of a director; its timeline stands under the canvas. */
export function LtxDirectorPropertiesPanel(props: NodePanelProps<'ltxDirector'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { timelineData } = data;
  // The prompt lives inside the timeline, so the rest of the timeline is copied along; a patch
  // with the prompt alone would replace the segments.
  const prompt = usePrompt(timelineData.global_prompt, (global_prompt) =>
    onUpdate({ timelineData: { ...timelineData, global_prompt } }),
  );
  // Asks the text in the field and not the stored one, so the hint does not depend on when typing
  // is saved. Spaces count as nothing, and so does a timeline with sound alone.
  const isEmpty = timelineData.segments.length === 0 && !prompt.typed.trim();
  // A blank address becomes an empty string, which counts as false below, so no result is handed
  // to the panel.
  const film = data.resultVideoUrl.trim();
  // Just the fact that there is one matters here; the notice does not say which segment it is.
  const hasPipe = findSegmentWithPipe(timelineData) !== undefined;
  const projectRatio = useProjectStore(selectAspectRatio);
  const { segments, audioSegments, motionSegments, retakeVideo } = timelineData;
  // `retakeVideo` is a single entry and not a list, and it may be absent, hence the `?.` where the
  // media are asked for their address. One medium with an address is enough for the storage note.
  const media = [...segments, ...audioSegments, ...motionSegments, retakeVideo];

  return (
    <GenerationPanel
      node={props}
      label={text('properties')}
      placeholder={text('labelPlaceholder')}
      tabNames={{ prompt: text('properties'), result: text('result') }}
      opensWithResult
      result={
        film && (
          <>
            <FilmResult url={film} label={text('result')} downloadTitle={text('downloadVideo')} />
            {timelineData.global_prompt && (
              <section>
                <FormLabel>{text('globalPrompt')}</FormLabel>
                <p className="film-result__prompt">{timelineData.global_prompt}</p>
              </section>
            )}
          </>
        )
      }
      againFailed={text('previousResult')}
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: isDirectorGenerateReady(data),
        hint: isEmpty ? text('needPromptOrSegment') : undefined,
      }}
    >
      {media.some((one) => one?.assetUrl) && <StorageNote />}
      <PromptField
        nodeId={nodeId}
        label={text('globalPrompt')}
        placeholder={text('globalPromptPlaceholder')}
        prompt={prompt}
      />
      <Settings>
        <Setting label={text('duration')}>
          <NumberField
            label={text('duration')}
            value={data.duration_seconds}
            {...LTX_SCALAR_LIMITS.duration_seconds}
            onChange={(seconds) => {
              // The scalars come first because the timeline's range is then matched to the new
              // ones; given `data`, it would still follow the old duration. Both go out in one
              // update, so the node does not hold one without the other.
              const scalars = setDirectorDurationSeconds(directorScalarsOf(data), seconds);
              onUpdate({ ...scalars, timelineData: syncNormalRange(timelineData, scalars) });
            }}
          />
        </Setting>
        <Setting label={text('frameRate')}>
          <NumberField
            label={text('frameRate')}
            value={data.frame_rate}
            {...LTX_SCALAR_LIMITS.frame_rate}
            // Each segment also knows its seconds, so the 3 on the way to 30 costs nothing.
            onChange={(rate) => {
              // A count of frames means a time only together with its rate: 48 frames last 2
              // seconds at 24 but 1.6 at 30. Scalars and timeline therefore come from the same
              // call and are stored in the same update.
              const { scalars, timeline } = rescaleDirectorFrameRate(
                directorScalarsOf(data),
                timelineData,
                rate,
              );
              onUpdate({ ...scalars, timelineData: timeline });
            }}
          />
        </Setting>
        <FrameSettings
          resolutionLabel={text('resolution')}
          ratioLabel={text('aspectRatio')}
          resolutions={LTX_DIRECTOR_RESOLUTIONS}
          frame={ltxDirectorOutputSize(data, projectRatio)}
          onChange={({ width, height }) => onUpdate({ custom_width: width, custom_height: height })}
        />
        <Setting label={text('resizeMethodLabel')}>
          <Select
            label={text('resizeMethodLabel')}
            value={data.resize_method}
            options={LTX_RESIZE_METHODS.map((value) => ({
              value,
              label: text(`resizeMethod.${RESIZE_METHOD_KEYS[value]}`),
            }))}
            onChange={(resize_method) => onUpdate({ resize_method })}
          />
        </Setting>
      </Settings>
      {hasPipe && <Notice tone="danger">{text('promptContainsPipe')}</Notice>}
    </GenerationPanel>
  );
}

/** The frame of the film; where the node has none of its own, the project decides. */
export function ltxDirectorOutputSize(
  {
    custom_width: width,
    custom_height: height,
  }: Pick<CanvasNodeData['ltxDirector'], 'custom_width' | 'custom_height'>,
  projectRatio: AspectRatio,
) {
  // Both sides must be above zero; a width with a height of 0 counts as no size at all. A size of
  // the node's own is passed on unchanged, and its ratio and resolution are derived from it. Since
  // the frame settings write both sides, the project's ratio stops mattering once they have been
  // used.
  if (width > 0 && height > 0) {
    return {
      width,
      height,
      ratio: nearestAspectRatio(width, height),
      resolution: resolutionClassOf(width, height),
    };
  }
  // The ratio is returned as the project gives it and not derived again from the pixels, which
  // rounding could have moved towards another one.
  const size = resolveVideoSize('720p', projectRatio);
  return { width: size.width, height: size.height, ratio: projectRatio, resolution: '720p' as const };
}
