/*
 * Shows the form of a speech node and, once `resultAudioPath` is set, the sound it made. Edits go
 * back to the node through `onUpdate` as partial changes, and the next render reads them from
 * `data`. One prompt object feeds both the text field and the words beside the result. The format
 * can also be written without a click, when the stored one is not among those offered.
 */
import { useEffect } from 'react';
import { missingInput } from '../../../common/canvas';
import { formatMinutesSeconds } from '../../../common/text';
import { useTranslation } from '../../language';
import { ModelSetting, Pills, Setting, Settings, usePrompt } from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { SliderSetting } from '../sound/SliderSetting';
import { SoundResult } from '../sound/SoundResult';
import { TypedText } from '../sound/TypedText';
import { useSoundPreview } from '../sound/useSoundPreview';
import { SpokenWords } from './SpokenWords';
import { useOfferedVoice } from './useOfferedVoice';
import { VoiceSelect } from './VoiceSelect';
import { useVoiceName, useVoices, useVoiceToOrder } from './voices';

/**
 * The order here is the order of the pills. `as const` keeps the literal types, so that the `find`
 * below yields a known format or `undefined`.
 */
const TTS_RESPONSE_FORMATS = ['wav', 'mp3'] as const;
/** Of the player: speech is always made at its usual speed. */
const TTS_SPEED_RANGE = { min: 0.2, max: 4, step: 0.1 };
/** Many speech models read no more characters than this. */
const USUAL_TEXT_LIMIT = 4096;

/** Has a text spoken. */
export function AiAudioPropertiesPanel(props: NodePanelProps<'aiAudio'>) {
  const { data, onUpdate } = props;
  const { t } = useTranslation();
  // Shortens the keys of this panel: `text('speed')` looks up `canvas.aiAudio.speed`. `panelTexts`
  // receives the same function.
  const text = (key: string) => t(`canvas.aiAudio.${key}`);
  // A node without a stored speed plays at 1, and its slider reads "1.00x". The value goes to the
  // player as `playbackRate`, so changing it needs no new sound.
  const { resultAudioPath, voice, speed = 1 } = data;
  // Agents write `text`, which an emptied prompt must not bring back.
  const words = usePrompt(data.prompt || data.text, (prompt) =>
    onUpdate(data.text ? { prompt, text: '' } : { prompt }),
  );

  // The select needs an array, so it gets an empty one for as long as there is no list.
  const voices = useVoices() ?? [];
  const preview = useSoundPreview();
  const nameOf = useVoiceName();
  const voiceToOrder = useVoiceToOrder(voice);
  // The last argument is true once the node has a result. The callback stores a voice in the same
  // field as the user's own choice.
  useOfferedVoice(voice, (id) => onUpdate({ voice: id }), !!resultAudioPath);

  // An unknown stored format gives `undefined`: no pill is selected, and the effect below then
  // stores `wav`.
  const format = TTS_RESPONSE_FORMATS.find((known) => known === data.responseFormat);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it ends its own reason
  useEffect(() => {
    // Storing `wav` makes `format` defined on the next render, so the effect runs once more, finds
    // nothing to do and does not loop.
    if (!format) onUpdate({ responseFormat: 'wav' });
  }, [format]);

  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        resultAudioPath && (
          <SoundResult
            url={resultAudioPath}
            seconds={data.resultDuration}
            playbackRate={speed}
            downloadTitle={text('download')}
            facts={[
              [text('duration'), formatMinutesSeconds(data.resultDuration ?? 0, true)],
              [text('format'), data.responseFormat.toUpperCase()],
              [text('voice'), nameOf(voice ?? '')],
            ]}
          >
            <SpokenWords label={text('prompt')} words={words.typed} />
            <SliderSetting
              label={text('speed')}
              {...TTS_SPEED_RANGE}
              value={speed}
              format={(rate) => `${rate.toFixed(2)}x`}
              onChange={(speed) => onUpdate({ speed })}
            />
          </SoundResult>
        )
      }
      againLabel={text('regenerate')}
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !missingInput('aiAudio', data),
        hint: text('emptyPrompt'),
      }}
    >
      <TypedText label={text('prompt')} placeholder={text('promptPlaceholder')} text={words} rows={6}>
        <small className="speech-panel__length tl-figures">
          {words.typed.length} / {USUAL_TEXT_LIMIT}
        </small>
      </TypedText>
      <Settings>
        <ModelSetting type="tts" model={data.model} onUpdate={onUpdate} label={text('model')} />
        <Setting label={text('voice')}>
          <VoiceSelect
            label={text('voice')}
            voices={voices}
            value={voiceToOrder}
            onChange={(id) => onUpdate({ voice: id })}
            preview={preview}
          />
        </Setting>
        <Setting label={text('format')}>
          <Pills
            label={text('format')}
            options={TTS_RESPONSE_FORMATS.map((value) => ({ value, label: value.toUpperCase() }))}
            value={format}
            onChange={(responseFormat) => onUpdate({ responseFormat })}
          />
        </Setting>
      </Settings>
    </GenerationPanel>
  );
}
