/*
 * Shows the cover of the publish document and lets the user pick another or remove it. Both ways
 * end in the same store function, which writes the path and then waits for the caller to read the
 * document again. The picture itself is drawn from the cover prop, so it changes only when that
 * reading brings a new path.
 */
import { ImagePlus, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { toProjectAssetUrl } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { baseNameOf } from '../../../common/paths';
import { type Place, placeFields } from '../../../common/project';
import { useTranslation } from '../../language';
import { Button, FieldError, FieldGroup, IconButton, Thumbnail } from '../../widgets';
import { AssetPickerModal } from '../assets/AssetPickerModal';
import { saveStageCover } from '../documents/stageSource';

interface PublishCoverProps {
  place: Place;
  /** The path of its file. */
  cover?: string;
  /**
   * Awaited before the buttons are released, so it should settle only when the new cover has been
   * read.
   */
  onStored: () => Promise<void>;
}

const WIDTH = 288;

/** The address of a cover, which the document's header names by its path. */
export function coverUrl(projectId: string, path: string): string {
  // Web addresses pass unchanged, in upper or lower case; anything else is taken as a path within
  // the project.
  if (/^https?:/i.test(path)) return path;
  return toProjectAssetUrl(projectId, { name: baseNameOf(path), path, type: 'image' });
}

/** The picture that stands for the article. It changes when it is stored, and not before. */
export function PublishCover({ place, cover, onStored }: PublishCoverProps) {
  const { t } = useTranslation();
  const [isPicking, setPicking] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');
  // A ref beside the state, because isSaving changes only with the next render: a second call made
  // before that would still see false.
  const saving = useRef(false);

  // An empty path removes the cover. Errors end up in the message below the button, so callers
  // need not catch anything.
  async function store(path: string): Promise<void> {
    if (saving.current) return;
    saving.current = true;
    setPicking(false);
    setSaving(true);
    setError('');
    try {
      await saveStageCover(placeFields(place), 'publish', path);
      await onStored();
    } catch (reason) {
      // When there is no message to add, the filter drops the empty part and no separator is left
      // hanging at the end.
      setError([t('publishing.coverNotSaved'), messageOf(reason, '')].filter(Boolean).join(' · '));
    }
    // Reached after success and failure alike, since the catch does not throw again. Without it
    // every later call would return at the guard.
    saving.current = false;
    setSaving(false);
  }

  return (
    <FieldGroup label={t('pipeline.coverImage')}>
      {cover && (
        <figure className="publish__cover">
          <Thumbnail url={coverUrl(place.projectId, cover)} width={WIDTH}>
            <span>{baseNameOf(cover)}</span>
          </Thumbnail>
          <IconButton label={t('publishing.removeCover')} disabled={isSaving} onClick={() => void store('')}>
            <X size={16} />
          </IconButton>
        </figure>
      )}
      <div className="publish__row">
        <Button disabled={isSaving} onClick={() => setPicking(true)}>
          <ImagePlus size={16} />
          {t('publishing.chooseCover')}
        </Button>
      </div>
      <FieldError>{error}</FieldError>
      {isPicking && (
        <AssetPickerModal
          allowedFilters={['image']}
          onClose={() => setPicking(false)}
          onSelect={(asset) => {
            // Narrowed again although the picker is limited to images: an asset of another type is
            // ignored and the picker stays open.
            if (asset.type === 'image') void store(asset.path);
          }}
        />
      )}
    </FieldGroup>
  );
}
