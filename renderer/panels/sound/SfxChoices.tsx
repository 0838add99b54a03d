import type { SfxCatalogEntry } from '../../../common/sounds';
import { SfxRow } from './SfxRow';
import { useAdopting } from './useAdopting';
import type { SoundPreview } from './useSoundPreview';

interface SfxChoicesProps {
  entries: readonly SfxCatalogEntry[];
  preview: SoundPreview;
  /** Throws when the sound cannot be used. */
  onAdopt(entryId: string): Promise<void>;
}

/** Sounds of the library, one of which a node is to take. */
export function SfxChoices({ entries, preview, onAdopt }: SfxChoicesProps) {
  const { statusOf, adopt } = useAdopting(onAdopt);
  return entries.map((entry) => (
    <SfxRow
      key={entry.id}
      entry={entry}
      variant="compact"
      actionLabelKey="canvas.aiSfx.adopt"
      actionDoneKey="canvas.aiSfx.adopted"
      status={statusOf(entry)}
      isPlaying={preview.playingId === entry.id}
      hasFailed={preview.failedIds.includes(entry.id)}
      onPlayToggle={({ id, previewUrl }) => preview.toggle(id, previewUrl)}
      onImport={(chosen) => void adopt(chosen)}
    />
  ));
}
