/*
 * Lets the user choose a portrait and a recording, set a frame size and start a talking film from
 * them. What the user picks goes into the node's data through onUpdate and comes back as props, so
 * the panel itself keeps no copy of it. Two independent checks decide whether the film can be
 * started: the model has to be available and missingInput has to find nothing lacking. The
 * generation frame draws the action and the finished film, while the sections here draw the
 * inputs, the size and the expected length of the work.
 */
import { missingInput, TALK_FRAME } from '../../../common/canvas';
import { formatMinutesSeconds } from '../../../common/text';
import { resolveVideoSizeForDimensions } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { useSettingsStore } from '../../stores';
import { Badge, Button, NumberField } from '../../widgets';
import {
  FormLabel,
  MissingModel,
  PictureSlot,
  Setting,
  Settings,
  useAssetPicker,
  useAvailability,
} from '../fields';
import { FilmResult } from '../film/FilmResult';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { ChosenSound } from '../sound/ChosenSound';
import { estimateTalkWork } from './talkLength';
import './DigitalHumanPropertiesPanel.css';

/** Has a portrait speak a recording. */
export function DigitalHumanPropertiesPanel(props: NodePanelProps<'digitalHuman'>) {
  const { data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.digitalHuman.${key}`);
  const { sourceImageUrl: picture, sourceAudioPath: sound, duration } = data;
  // An address of nothing but spaces becomes an empty string, so no film is drawn for it.
  const film = data.resultVideoUrl?.trim();
  const model = useAvailability(useSettingsStore.getState().checkInfinitalkAvailable);
  // The notice above the inputs and the hint of the action share this text; what the check itself
  // reports goes before the general wording.
  const missing = model.error || text('modelUnavailable');
  // When something is lacking this is a text key without its "canvas." prefix, which the hint
  // adds. A missing model is told first, a missing input after it.
  const needed = missingInput('digitalHuman', data);
  // While the check still runs the model counts neither as missing nor as available: no notice
  // appears, but the action is not ready yet.
  const isMissing = !model.isChecking && !model.isAvailable;

  // What a link brings, and the length of a film, follow from these by themselves.
  const pictures = useAssetPicker('image', (url) => onUpdate({ sourceImageUrl: url, imageSource: 'manual' }));
  // Picking by hand marks the source as 'manual', which takes the badge of a connected source
  // away. Removing does the reverse: it empties the address and sets the source back to
  // 'connected'.
  const sounds = useAssetPicker('audio', (url) => onUpdate({ sourceAudioPath: url, audioSource: 'manual' }));

  const connected = t('canvas.aiVoiceClone.connectedSource');
  // Zero stands for "not set". An emptied or zero field stores the usual side from TALK_FRAME, so
  // typing 0 as the width stores 720.
  const frameField = (side: 'width' | 'height') => (
    <NumberField
      label={text(side)}
      value={data[side] || TALK_FRAME[side]}
      min={0}
      onChange={(pixels) => onUpdate({ [side]: pixels || TALK_FRAME[side] })}
    />
  );
  // The same fallback as in the fields, so that the size worked out below belongs to the numbers
  // the user sees.
  const [width, height] = [data.width || TALK_FRAME.width, data.height || TALK_FRAME.height];
  const ordered = resolveVideoSizeForDimensions(width, height);
  // The arrow with the real size appears when either side differs: 640×640 is ordered as 720×720
  // and shows it, while 720×1280 stays as it is and does not.
  const isOther = ordered.width !== width || ordered.height !== height;
  return (
    <GenerationPanel
      node={props}
      label={text('title')}
      placeholder={text('labelPlaceholder')}
      tabNames={{ prompt: text('inputs'), result: text('result') }}
      result={film && <FilmResult url={film} label={text('result')} downloadTitle={text('downloadVideo')} />}
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: model.isAvailable && !needed,
        hint: isMissing ? missing : needed && t(`canvas.${needed}`),
        canAlwaysRetry: true,
      }}
    >
      {isMissing && <MissingModel>{missing}</MissingModel>}
      <section className="presenter-panel__input">
        <FormLabel isRequired>{text('image')}</FormLabel>
        {picture && (
          <PictureSlot
            isLarge
            url={picture}
            onRemove={() => onUpdate({ sourceImageUrl: '', imageSource: 'connected' })}
          />
        )}
        {picture && data.imageSource === 'connected' && <Badge>{connected}</Badge>}
        <Button onClick={pictures.openAssetPicker}>
          {picture ? t('canvas.image.changeImage') : text('selectImage')}
        </Button>
        {pictures.assetPicker}
      </section>
      <section className="presenter-panel__input">
        <FormLabel isRequired>{text('audio')}</FormLabel>
        {sound && (
          <ChosenSound
            url={sound}
            origin={data.audioSource === 'connected' ? connected : undefined}
            onRemove={() => onUpdate({ sourceAudioPath: '', audioSource: 'connected' })}
          />
        )}
        <Button onClick={sounds.openAssetPicker}>{text(sound ? 'changeAudio' : 'selectAudio')}</Button>
        {sounds.assetPicker}
      </section>
      <Settings>
        <Setting label={text('model')}>
          {model.isChecking && t('common.loading')}
          {isMissing && '—'}
          {model.isAvailable && (
            <>
              infinitalk <small className="presenter-panel__hint">{text('modelAuto')}</small>
            </>
          )}
        </Setting>
        <Setting label={text('size')}>
          <span className="presenter-panel__frame">
            {frameField('width')} × {frameField('height')}
            {isOther && (
              <small className="presenter-panel__hint tl-figures">
                → {ordered.width}×{ordered.height}
              </small>
            )}
          </span>
        </Setting>
        <Setting label={text('duration')}>
          {sound && duration ? (
            <span className="tl-figures">
              {formatMinutesSeconds(duration)}{' '}
              <small className="presenter-panel__hint">
                {text('estimatedGenerationTime')} {estimateTalkWork(duration)}
              </small>
            </span>
          ) : (
            '—'
          )}
        </Setting>
      </Settings>
    </GenerationPanel>
  );
}
