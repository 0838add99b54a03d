import { type ReactNode, useState } from 'react';
import { toProjectAssetUrl } from '../../../common/assets';
import { nameOfAddress } from '../../../common/paths';
import type { ReferenceAudioImport } from '../../../common/series';
import { AssetPickerModal } from '../../editors';
import { useTranslation } from '../../language';
import { latestOnly, useProjectStore } from '../../stores';
import { Button, useToastStore } from '../../widgets';
import { ChosenSound } from '../sound/ChosenSound';
import { refuseReferenceVoice } from '../sound/refuseReferenceVoice';
import { useSoundPreview } from '../sound/useSoundPreview';
import { VoiceSelect } from './VoiceSelect';
import { useVoiceSamples } from './voices';

interface ReferenceVoiceProps {
  /** The recording that is chosen; "" for none. */
  url: string;
  /** Of the library voice whose recording it is. */
  voiceId?: string;
  /** What the recording is called when it is neither a library voice's nor a file. */
  name?: string;
  /** Stands in the place of a recording. */
  empty?: ReactNode;
  chooseLabel: string;
  /** What is chosen can be heard all the same. */
  disabled?: boolean;
  /** The first entry of the library takes its voice away. */
  canChooseNone?: boolean;
  onChoose(recording: ReferenceAudioImport): void;
  onClear(): void;
  /** Tells of a recording that takes its time to be measured. */
  children?(isMeasuring: boolean): ReactNode;
}

/** The recording whose voice is taken: of the voice library or of the project. One that is too short or too long changes nothing. */
export function ReferenceVoice(props: ReferenceVoiceProps) {
  const {
    url,
    voiceId = '',
    name,
    empty,
    chooseLabel,
    disabled,
    canChooseNone,
    onChoose,
    onClear,
    children,
  } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVoiceClone.${key}`);
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const voices = useVoiceSamples();
  const voice = voices?.find(({ id }) => id === voiceId);
  const preview = useSoundPreview();
  const [isPicking, setPicking] = useState(false);
  /** What is being measured: a recording on the web may take its time. */
  const [measuredId, setMeasuredId] = useState<string>();
  const [begin] = useState(latestOnly);

  /** Answers whether the recording is the new reference. */
  async function choose(recording: ReferenceAudioImport): Promise<boolean> {
    const isLatest = begin();
    const isVoice = recording.source === 'voice';
    const refusal = await refuseReferenceVoice(
      isVoice ? recording.previewUrl : recording.sourcePath,
      isVoice,
    );
    if (!isLatest()) return false;
    setMeasuredId(undefined);
    if (refusal) {
      useToastStore.getState().addToast({ message: refusal });
      return false;
    }
    preview.stop();
    onChoose(recording);
    return true;
  }

  function forgetChoice(): void {
    begin();
    setMeasuredId(undefined);
  }

  function clear(): void {
    forgetChoice();
    preview.stop();
    onClear();
  }

  function chooseVoice(id: string): void {
    const previewUrl = voices?.find((known) => known.id === id)?.previewUrl;
    if (previewUrl) {
      setMeasuredId(id);
      void choose({ source: 'voice', previewUrl, sourceVoiceId: id });
    } else if (voiceId && canChooseNone) clear();
  }

  return (
    <>
      {url ? (
        <ChosenSound
          url={url}
          name={name ?? (voiceId ? (voice?.name ?? text('voiceLibrary')) : nameOfAddress(url))}
          disabled={disabled}
          onRemove={clear}
        />
      ) : (
        empty
      )}
      <div className="reference-voice">
        {voices?.length === 0 ? (
          <p>{text('noVoicesAvailable')}</p>
        ) : (
          <VoiceSelect
            label={text('voiceLibrary')}
            noneLabel={text('selectVoicePlaceholder')}
            voices={voices ?? []}
            value={measuredId ?? voiceId}
            disabled={disabled}
            onChange={chooseVoice}
            preview={preview}
          />
        )}
        <Button disabled={disabled} onClick={() => setPicking(projectId !== undefined)}>
          {chooseLabel}
        </Button>
      </div>
      {children?.(measuredId !== undefined)}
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
            const isTaken = await choose({
              source: 'manual',
              sourcePath: toProjectAssetUrl(projectId, asset),
            });
            if (isTaken) setPicking(false);
          }}
        />
      )}
    </>
  );
}
