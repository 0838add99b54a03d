import { useState } from 'react';
import { toProjectAssetUrl } from '../../../common/assets';
import { textOf } from '../../../common/json';
import { AssetPickerModal } from '../../editors';
import { useTranslation } from '../../language';
import { latestOnly, useProjectStore } from '../../stores';
import { Button, useToastStore } from '../../widgets';
import { FormLabel, ModelSetting, Settings, usePrompt } from '../fields';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { ChosenSound, soundFileName } from '../sound/ChosenSound';
import { refuseReferenceVoice } from '../sound/refuseReferenceVoice';
import { SoundResult } from '../sound/SoundResult';
import { TypedText } from '../sound/TypedText';
import { useSoundPreview } from '../sound/useSoundPreview';
import { SpokenWords } from './SpokenWords';
import { VoiceSelect } from './VoiceSelect';
import { useVoices } from './voices';

type VoiceClone = NodePanelProps<'aiVoiceClone'>;

/** Has a text spoken in the voice of a recording. */
export function AiVoiceClonePropertiesPanel(props: VoiceClone) {
  const { data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVoiceClone.${key}`);
  const { resultAudioPath, sourceAudioPath } = data;
  const prompt = usePrompt(data.prompt, (prompt) => onUpdate({ prompt }));
  const hasWords = prompt.typed.trim() !== '';
  const seconds = data.resultDuration;
  return (
    <GenerationPanel
      node={props}
      label={text('properties')}
      placeholder={text('labelPlaceholder')}
      tabNames={{ prompt: text('prompt'), result: text('result') }}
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
        isReady: hasWords && sourceAudioPath !== '',
        hint: hasWords ? text('noReference') : t('canvas.aiAudio.emptyPrompt'),
      }}
    >
      <ReferenceVoice data={data} onUpdate={onUpdate} />
      <TypedText label={text('prompt')} placeholder={text('promptPlaceholder')} text={prompt} />
      <Settings>
        <ModelSetting type="voice-clone" model={data.model} onUpdate={onUpdate} label={text('model')} />
      </Settings>
    </GenerationPanel>
  );
}

/** The recording whose voice is taken: of a connected node, of the project or of the voice library. */
function ReferenceVoice({ data, onUpdate }: Pick<VoiceClone, 'data' | 'onUpdate'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVoiceClone.${key}`);
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const { sourceAudioPath: url, audioSource } = data;
  const voices = useVoices()?.filter(({ previewUrl }) => previewUrl);
  const voiceId = audioSource === 'voice' ? (textOf(data.sourceVoiceId) ?? '') : '';
  const voice = voices?.find(({ id }) => id === voiceId);
  const preview = useSoundPreview();
  const [isPicking, setPicking] = useState(false);
  /** What is being measured: a recording on the web may take its time. */
  const [measuredId, setMeasuredId] = useState<string>();
  const [begin] = useState(latestOnly);

  /** Answers whether the recording is the new reference. One that is too short or too long changes nothing. */
  async function choose(source: string, change: Partial<typeof data>): Promise<boolean> {
    const isLatest = begin();
    const refusal = await refuseReferenceVoice(source);
    if (!isLatest()) return false;
    setMeasuredId(undefined);
    if (refusal) {
      useToastStore.getState().addToast({ message: refusal });
      return false;
    }
    preview.stop();
    onUpdate({ sourceAudioPath: source, sourceVoiceId: undefined, ...change });
    return true;
  }

  function forgetChoice(): void {
    begin();
    setMeasuredId(undefined);
  }

  /** What a connected node brings takes its place. */
  function clear(): void {
    forgetChoice();
    preview.stop();
    onUpdate({ sourceAudioPath: '', audioSource: 'connected', sourceVoiceId: undefined });
  }

  function chooseVoice(id: string): void {
    const chosen = voices?.find((known) => known.id === id);
    if (chosen?.previewUrl) {
      setMeasuredId(id);
      void choose(chosen.previewUrl, { audioSource: 'voice', sourceVoiceId: id });
    } else if (audioSource === 'voice') clear();
  }

  const names = {
    voice: voice?.name ?? text('voiceLibrary'),
    manual: soundFileName(url),
    connected: text('connectedSource'),
  };
  return (
    <section className="clone-panel__source">
      <FormLabel isRequired>{text('referenceAudio')}</FormLabel>
      {url ? (
        <ChosenSound url={url} name={names[audioSource]} onRemove={clear} />
      ) : (
        <p>{text('noReference')}</p>
      )}
      {voices?.length === 0 ? (
        <p>{text('noVoicesAvailable')}</p>
      ) : (
        <VoiceSelect
          label={text('voiceLibrary')}
          noneLabel={text('selectVoicePlaceholder')}
          voices={voices ?? []}
          value={measuredId ?? voiceId}
          onChange={chooseVoice}
          preview={preview}
        />
      )}
      <Button onClick={() => setPicking(projectId !== undefined)}>{text('selectAudio')}</Button>
      <p>{measuredId ? t('common.loading') : text('referenceDurationHint')}</p>
      {isPicking && projectId && (
        <AssetPickerModal
          defaultFilter="audio"
          allowedFilters={['audio']}
          onClose={() => {
            forgetChoice();
            setPicking(false);
          }}
          onSelect={async (asset) => {
            if (asset.type !== 'audio') return;
            const isTaken = await choose(toProjectAssetUrl(projectId, asset), { audioSource: 'manual' });
            if (isTaken) setPicking(false);
          }}
        />
      )}
    </section>
  );
}
