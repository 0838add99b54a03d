/*
 * Shows the form of a voice cloning node: a reference recording, the words to speak, the model
 * and, once there is one, the result. `Reference` handles the recording and writes path, source
 * and voice id to the node together. `ReferenceVoice` measures a recording before it reports the
 * choice, so a refused one never reaches `onUpdate` and the earlier reference stays.
 */
import { missingInput } from '../../../common/canvas';
import { textOf } from '../../../common/json';
import { useTranslation } from '../../language';
import { FormLabel, ModelSetting, Settings, StorageNote, usePrompt } from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { SoundResult } from '../sound/SoundResult';
import { TypedText } from '../sound/TypedText';
import { ReferenceVoice } from './ReferenceVoice';
import { SpokenWords } from './SpokenWords';

/**
 * Ties the props to this node type, so that `Reference` can pick its two from them and share the
 * typed `data`.
 */
type VoiceClone = NodePanelProps<'aiVoiceClone'>;

/** Has a text spoken in the voice of a recording. */
export function AiVoiceClonePropertiesPanel(props: VoiceClone) {
  const { data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVoiceClone.${key}`);
  const { resultAudioPath } = data;
  // Shared by the text field and the words under the result, so both show the same typed text,
  // even after the sound was made.
  const prompt = usePrompt(data.prompt, (prompt) => onUpdate({ prompt }));
  // Used twice: a value here blocks the action, and it also completes the translation key of the
  // hint, so each one needs a text under `canvas.`.
  const missing = missingInput('aiVoiceClone', data);
  // Anything but a number is withheld from the player, which then gets no duration.
  const seconds = data.resultDuration;
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        resultAudioPath && (
          <SoundResult
            url={resultAudioPath}
            seconds={typeof seconds === 'number' ? seconds : undefined}
            downloadTitle={text('downloadAudio')}
          >
            <SpokenWords label={text('prompt')} words={prompt.typed} />
          </SoundResult>
        )
      }
      againLabel={text('regenerate')}
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !missing,
        hint: missing && t(`canvas.${missing}`),
      }}
    >
      <StorageNote />
      <Reference data={data} onUpdate={onUpdate} />
      <TypedText label={text('prompt')} placeholder={text('promptPlaceholder')} text={prompt} />
      <Settings>
        <ModelSetting type="voice-clone" model={data.model} onUpdate={onUpdate} label={text('model')} />
      </Settings>
    </GenerationPanel>
  );
}

/** Without a choice here the recording comes from a connected node. */
function Reference({ data, onUpdate }: Pick<VoiceClone, 'data' | 'onUpdate'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVoiceClone.${key}`);
  // `audioSource` says where the path came from and decides the name shown. `voice` passes the
  // library id on, and `connected` passes a fixed name. For `manual` both stay undefined, and the
  // name comes from the address. Each change therefore sets all three fields: a file chosen after
  // a library voice must also clear `sourceVoiceId`, or the old id would stay in the node.
  // Clearing empties the path and returns the source to `connected`.
  const { sourceAudioPath: url, audioSource } = data;
  return (
    <section className="clone-panel__source">
      <FormLabel isRequired>{text('referenceAudio')}</FormLabel>
      <ReferenceVoice
        url={url}
        voiceId={audioSource === 'voice' ? textOf(data.sourceVoiceId) : undefined}
        name={audioSource === 'connected' ? text('connectedSource') : undefined}
        empty={<p>{text('noReference')}</p>}
        chooseLabel={text('selectAudio')}
        canChooseNone
        onChoose={(recording) =>
          onUpdate(
            recording.source === 'voice'
              ? {
                  sourceAudioPath: recording.previewUrl,
                  audioSource: 'voice',
                  sourceVoiceId: recording.sourceVoiceId,
                }
              : { sourceAudioPath: recording.sourcePath, audioSource: 'manual', sourceVoiceId: undefined },
          )
        }
        onClear={() => onUpdate({ sourceAudioPath: '', audioSource: 'connected', sourceVoiceId: undefined })}
      >
        {(isMeasuring) => <p>{isMeasuring ? t('common.loading') : text('referenceDurationHint')}</p>}
      </ReferenceVoice>
    </section>
  );
}
