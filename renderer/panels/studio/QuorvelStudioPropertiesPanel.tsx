/*
 * Draws the settings of a `quorvelStudio` node from its `data` and sends edits back as patches
 * through `onUpdate`. Expanding the prompt and restoring the earlier one run in the canvas store
 * instead, under the node's id, so typing has to call off an expansion that is under way. Length
 * is kept in frames but shown in seconds, which ties rate and duration together: both fields write
 * `fps` and `length` in one patch. The list of available models decides whether a film can be made
 * and which hint is shown.
 */
import { useEffect } from 'react';
import {
  canEnhanceQuorvelPrompt,
  canGenerateQuorvelStudio,
  clampQuorvelFps,
  hasQuorvelStudioModel,
  markPromptEdited,
  maxQuorvelSeconds,
  QUORVEL_DEFAULT_NEGATIVE_PROMPT,
  QUORVEL_FPS_MAX,
  QUORVEL_FPS_MIN,
  quorvelFramesFromSeconds,
  quorvelSecondsFromFrames,
} from '../../../common/generation';
import { nearestAspectRatio, RESOLUTIONS, resolutionClassOf } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { resolveModelForType, useCanvasStore, useSettingsStore } from '../../stores';
import { Button, Checkbox, NumberField, TextArea } from '../../widgets';
import { FormLabel, MissingModel, ModelSetting, PromptField, Setting, Settings, usePrompt } from '../fields';
import { FrameSettings } from '../fields/FrameSettings';
import { FilmResult } from '../film/FilmResult';
import { GenerationPanel } from '../frame/GenerationPanel';
import { Waiting } from '../frame/Waiting';
import type { NodePanelProps } from '../panelTypes';
import './QuorvelStudioPropertiesPanel.css';

/** What a studio film should show, how long and how large it is; its media lie in the dock under the canvas. */
export function QuorvelStudioPropertiesPanel(props: NodePanelProps<'quorvelStudio'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  // Takes keys without their common beginning. The frames hint further down calls `t` itself
  // because it has a value to fill in.
  const text = (key: string) => t(`canvas.quorvelStudio.${key}`);
  // The aspect ratio and resolution class handed to `FrameSettings` are derived from `width` and
  // `height` at each render, so they cannot drift away from the size.
  const { mode, width, height, useDefaultNeg } = data;
  // Trimmed, so that an address of nothing but spaces counts as no result.
  const film = data.resultVideoUrl?.trim();

  const models = useSettingsStore((settings) => settings.availableModels);
  // Asks for the models once per mount. `void` drops the promise, since React would take a
  // returned value for the cleanup function.
  useEffect(() => void useSettingsStore.getState().ensureModelsLoaded(), []);
  const isOffered = hasQuorvelStudioModel(models);
  // `null` means that the list has not come yet. Nothing is called missing then, so the notice
  // does not flash up while the models load.
  const isMissing = models !== null && !isOffered;

  const { enhanceStudioPrompt, cancelStudioEnhance, restoreStudioPrompt } = useCanvasStore.getState();
  // The selector gives a boolean, so the panel is drawn again when this node's entry comes or
  // goes, not each time something inside it changes.
  const isExpanding = useCanvasStore((canvas) => canvas.quorvelEnhanceByNodeId[nodeId] !== undefined);
  const prompt = usePrompt(data.prompt, (typed) => {
    // Its answer would take the place of what is being typed.
    void cancelStudioEnhance(nodeId);
    onUpdate(markPromptEdited(typed));
  });
  // The user's own text stays in `data.negativePrompt` while the default is switched on: the area
  // then shows the constant and is disabled, and switching the default off brings the own text
  // back.
  const unwanted = usePrompt(data.negativePrompt, (negativePrompt) => onUpdate({ negativePrompt }));
  const canExpand = canEnhanceQuorvelPrompt({
    prompt: data.prompt,
    mode,
    data,
    visionModel: resolveModelForType('vision'),
    chatModel: resolveModelForType('chat'),
  });

  // The fields show and reckon with the clamped rate, while the node keeps its stored one until an
  // edit. That is why a new duration also writes `fps`: the frames were counted at this rate and
  // would last a different time at another.
  const fps = clampQuorvelFps(data.fps);
  // Derived from the frames at each render. A new rate must therefore bring a new length with it:
  // 120 frames last 5 seconds at 24 per second, but only 4 at 30.
  const seconds = quorvelSecondsFromFrames(data.length, fps);
  return (
    <GenerationPanel
      node={props}
      label={text('properties')}
      placeholder={text('title')}
      tabNames={{ prompt: text('prompt'), result: text('result') }}
      result={film && <FilmResult url={film} label={text('result')} downloadTitle={text('downloadVideo')} />}
      againFailed={text('previousResult')}
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: canGenerateQuorvelStudio(data, isOffered),
        hint: text(isMissing ? 'modelUnavailable' : 'invalid'),
      }}
    >
      {isMissing && <MissingModel>{text('modelUnavailable')}</MissingModel>}
      <div className="studio-panel__prompt">
        <PromptField
          nodeId={nodeId}
          label={text('prompt')}
          placeholder={text('promptPlaceholder')}
          prompt={prompt}
        />
        <div className="studio-panel__expand">
          <Button disabled={!canExpand || isExpanding} onClick={() => void enhanceStudioPrompt(nodeId)}>
            {isExpanding ? <Waiting text={text('expanding')} /> : text('expandPrompt')}
          </Button>
          {data.promptBeforeEnhance?.trim() && (
            <Button tone="quiet" disabled={isExpanding} onClick={() => void restoreStudioPrompt(nodeId)}>
              {text('restoreOriginalPrompt')}
            </Button>
          )}
        </div>
      </div>
      <section>
        <FormLabel sign={unwanted.sign}>{text('negativePrompt')}</FormLabel>
        <TextArea
          className="studio-panel__unwanted"
          rows={3}
          aria-label={text('negativePrompt')}
          disabled={useDefaultNeg}
          value={useDefaultNeg ? QUORVEL_DEFAULT_NEGATIVE_PROMPT : unwanted.typed}
          onChange={({ target }) => unwanted.change(target.value)}
        />
        <Checkbox
          label={text('useDefaultNeg')}
          checked={useDefaultNeg}
          onChange={(isOn) => onUpdate({ useDefaultNeg: isOn })}
        />
      </section>
      <Settings>
        <ModelSetting
          type="vision"
          label={text('enhanceModel')}
          model={data.enhanceModel}
          onUpdate={({ model }) => onUpdate({ enhanceModel: model })}
        />
        <Setting label={text('fps')}>
          <NumberField
            label={text('fps')}
            value={fps}
            min={QUORVEL_FPS_MIN}
            max={QUORVEL_FPS_MAX}
            basis={seconds}
            onChange={(rate, before) =>
              onUpdate({ fps: rate, length: quorvelFramesFromSeconds(before, rate) })
            }
          />
        </Setting>
        <Setting label={text('duration')}>
          <NumberField
            label={text('duration')}
            value={seconds}
            min={1}
            max={maxQuorvelSeconds(fps)}
            onChange={(typed) => onUpdate({ fps, length: quorvelFramesFromSeconds(typed, fps) })}
          />{' '}
          <small className="studio-panel__hint">
            {t('canvas.quorvelStudio.durationFramesHint', { frames: data.length })}
          </small>
        </Setting>
        <FrameSettings
          resolutionLabel={text('resolution')}
          ratioLabel={text('aspectRatio')}
          resolutions={RESOLUTIONS}
          frame={{
            width,
            height,
            ratio: nearestAspectRatio(width, height),
            resolution: resolutionClassOf(width, height),
          }}
          onChange={onUpdate}
        />
      </Settings>
    </GenerationPanel>
  );
}
