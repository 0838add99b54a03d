/*
 * Offers characters in a menu and imports a chosen recording as the reference voice of the one
 * selected. The menu entry stores the character and opens the asset picker, whose result goes to
 * give. There the recording is checked first and imported second, and trouble in either step is
 * told in a toast.
 */
import { Mic } from 'lucide-react';
import { useState } from 'react';
import type { SeriesCharacter } from '../../../common/series';
import { useTranslation } from '../../language';
import { explainRefusal, useSeriesStore } from '../../stores';
import { Button, Menu, useToastStore } from '../../widgets';
import { useAssetPicker } from '../fields';
import { refuseReferenceVoice } from '../sound/refuseReferenceVoice';

interface GiveVoiceMenuProps {
  projectId: string;
  /** Those who have no voice yet. */
  characters: readonly SeriesCharacter[];
}

/** Gives characters the recordings that they speak like. */
export function GiveVoiceMenu({ projectId, characters }: GiveVoiceMenuProps) {
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<SeriesCharacter>();
  const { openAssetPicker, assetPicker } = useAssetPicker('audio', (url) => void give(url));

  async function give(url: string): Promise<void> {
    if (!chosen) return;
    const tell = (message: string) => useToastStore.getState().addToast({ message });
    // A refusal is the message to show, and it ends the work before anything is imported.
    const refusal = await refuseReferenceVoice(url);
    if (refusal) return tell(refusal);
    await useSeriesStore
      .getState()
      .importCharacterReferenceAudio(projectId, chosen.id, { source: 'manual', sourcePath: url })
      .catch((error) => tell(explainRefusal(error)));
  }

  return (
    <>
      <Menu
        entries={characters.map((character) => ({
          key: character.id,
          label: character.name,
          onSelect() {
            // The picker hands back only an address, so the character has to be remembered here
            // for give to find.
            setChosen(character);
            openAssetPicker();
          },
        }))}
        trigger={
          <Button>
            <Mic size={16} />
            {t('canvas.aiMultiDialogue.giveVoice')}
          </Button>
        }
      />
      {assetPicker}
    </>
  );
}
