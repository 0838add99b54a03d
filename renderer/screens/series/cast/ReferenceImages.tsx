/*
 * Shows the pictures that go along with an order as slots: the present portrait first, if there is
 * one, then the picked images, then the button to add more. The list belongs to the parent;
 * changes are passed up as functions from the old list to the new one.
 */
import { MAX_REFERENCE_IMAGES } from '../../../../common/visualSpec';
import { pickImageAsDataUrl } from '../../../chat';
import { useTranslation } from '../../../language';
import { AddPicture, PictureSlot } from '../../../panels';
import { useToastStore } from '../../../widgets';

interface ReferenceImagesProps {
  /** The present picture, while it goes along. */
  portrait?: string;
  /** As addresses that hold all of a picture: they go with one order and are kept nowhere. */
  images: readonly string[];
  disabled: boolean;
  /**
   * Takes a function and not a finished list, because picking a file takes time: the change has to
   * apply to the list as it is then, not as it was when the picker opened.
   */
  onChange: (change: (images: readonly string[]) => readonly string[]) => void;
  onRemovePortrait: () => void;
}

export function ReferenceImages(props: ReferenceImagesProps) {
  const { portrait, images, disabled, onChange, onRemovePortrait } = props;
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`shortDrama.characters.${key}`, values);
  // The portrait takes up a slot like any picked image: with a portrait and two images the heading
  // counts 3. The limit that blocks the add button is checked against this same number.
  const count = images.length + (portrait ? 1 : 0);
  const isFull = count >= MAX_REFERENCE_IMAGES;

  async function add(): Promise<void> {
    const picked = await pickImageAsDataUrl();
    if (picked.status === 'picked') {
      // Adds at the end and cuts to the limit, so if the list has filled up in the meantime, the
      // newcomer is dropped and the earlier images stay.
      onChange((now) => [...now, picked.dataUrl].slice(0, MAX_REFERENCE_IMAGES));
    } else if (picked.status === 'failed') {
      // Only a failed read is told. Any other outcome without a picture leaves the list as it was,
      // with no message.
      useToastStore.getState().addToast({ message: text('anchorReferenceReadFailed') });
    }
  }

  return (
    <section className="character-editor__group">
      <header>
        <h3>{text('anchorReferenceImages', { count, max: MAX_REFERENCE_IMAGES })}</h3>
        <small>{text('anchorReferenceHint')}</small>
      </header>
      <div className="picture-slots">
        {portrait && (
          <PictureSlot
            url={portrait}
            removeLabel={text('anchorReferenceRemove')}
            onRemove={disabled ? undefined : onRemovePortrait}
          />
        )}
        {images.map((image, index) => (
          <PictureSlot
            // biome-ignore lint/suspicious/noArrayIndexKey: one picture may be there twice
            key={`${index} ${image.length}`}
            url={image}
            removeLabel={text('anchorReferenceRemove')}
            onRemove={disabled ? undefined : () => onChange((now) => now.filter((_, at) => at !== index))}
          />
        ))}
        <AddPicture
          label={text('anchorReferenceAdd')}
          refusal={
            isFull
              ? text('anchorReferenceLimit', { max: MAX_REFERENCE_IMAGES })
              : disabled
                ? text('generatingAnchor')
                : undefined
          }
          onAdd={() => void add()}
        />
      </div>
    </section>
  );
}
