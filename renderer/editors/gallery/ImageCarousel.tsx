import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useMemo, useState } from 'react';
import type { VisualSpecGalleryEntry } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';

interface ImageCarouselProps {
  images: VisualSpecGalleryEntry['images'];
  alt: string;
  /** Said where there is no picture. */
  emptyLabel: string;
}

/** One picture at a time, of those that can be loaded. While the focus is in it, the arrow keys turn it. */
export function ImageCarousel(props: ImageCarouselProps) {
  // Other pictures begin anew, at the first.
  return <Carousel key={props.images.map(({ url }) => url).join('\n')} {...props} />;
}

function Carousel({ images, alt, emptyLabel }: ImageCarouselProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`fileEditor.visualSpec.gallery.${key}`);
  const [position, setPosition] = useState(0);
  const [failedUrls, setFailedUrls] = useState<readonly string[]>([]);
  const sorted = useMemo(() => [...images].sort((a, b) => a.sortOrder - b.sortOrder), [images]);
  const shown = sorted.filter(({ url }) => !failedUrls.includes(url));
  const at = Math.min(position, shown.length - 1);
  const image = shown[at];
  if (!image) return <p className="image-carousel tl-hollow">{emptyLabel}</p>;

  const turn = (by: number) => setPosition((at + by + shown.length) % shown.length);
  function turnByKey(event: KeyboardEvent): void {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!by) return;
    event.preventDefault();
    turn(by);
  }

  const isAlone = shown.length === 1;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it
    <div className="image-carousel" onKeyDown={isAlone ? undefined : turnByKey}>
      <img
        key={image.url}
        src={image.thumbUrl ?? image.url}
        alt={isAlone ? alt : `${alt} (${at + 1}/${shown.length})`}
        decoding="async"
        draggable={false}
        onError={() => setFailedUrls((urls) => [...urls, image.url])}
      />
      {!isAlone && (
        <>
          <IconButton label={text('carouselPrev')} onClick={() => turn(-1)}>
            <ChevronLeft size={16} />
          </IconButton>
          <IconButton label={text('carouselNext')} onClick={() => turn(1)}>
            <ChevronRight size={16} />
          </IconButton>
          {/* biome-ignore lint/a11y/useSemanticElements: a row of dots is no form */}
          <div className="image-carousel__dots" role="group" aria-label={text('carouselDots')}>
            {shown.map(({ url }, index) => (
              <button
                key={url}
                type="button"
                aria-label={`${alt} ${index + 1}`}
                aria-current={index === at || undefined}
                onClick={() => setPosition(index)}
              />
            ))}
          </div>
        </>
      )}
    </div>
  );
}
