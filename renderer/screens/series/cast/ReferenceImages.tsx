import { MAX_REFERENCE_IMAGES } from '../../../../common/visualSpec';
import { pickImageAsDataUrl } from '../../../chat';
import { useTranslation } from '../../../language';
import { AddPicture, PictureSlot } from '../../../panels';
import { useToastStore } from '../../../widgets';

interface ReferenceImagesProps {
  /** As addresses that hold all of a picture: they go with one order and are kept nowhere. */
  images: readonly string[];
  disabled: boolean;
  onChange: (change: (images: readonly string[]) => readonly string[]) => void;
}

export function ReferenceImages({ images, disabled, onChange }: ReferenceImagesProps) {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`shortDrama.characters.${key}`, values);
  const isFull = images.length >= MAX_REFERENCE_IMAGES;

  async function add(): Promise<void> {
    const picked = await pickImageAsDataUrl();
    if (picked.status === 'picked') {
      onChange((now) => [...now, picked.dataUrl].slice(0, MAX_REFERENCE_IMAGES));
    } else if (picked.status === 'failed') {
      useToastStore.getState().addToast({ message: text('anchorReferenceReadFailed') });
    }
  }

  return (
    <section className="character-editor__group">
      <header>
        <h3>{text('anchorReferenceImages', { count: images.length, max: MAX_REFERENCE_IMAGES })}</h3>
        <small>{text('anchorReferenceHint')}</small>
      </header>
      <div className="picture-slots">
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
