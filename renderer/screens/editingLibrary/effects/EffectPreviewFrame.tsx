import { useEffect, useRef, useState } from 'react';
import { toPageUrl } from '../../../../common/assets';
import type { EffectPack } from '../../../../common/compositions';
import { useTranslation } from '../../../language';

interface EffectPreviewFrameProps {
  entry: EffectPack;
  /** Else it stands as it is once it has come. */
  plays: boolean;
}

/** An effect on its sample text, on a page of its own: the code in a pack reaches nothing of the studio. */
export function EffectPreviewFrame({ entry: { slug, updatedAt }, plays }: EffectPreviewFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const { language } = useTranslation();
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    if (isReady) frame.current?.contentWindow?.postMessage(plays ? 'play' : 'stand', '*');
  }, [isReady, plays]);
  return (
    <iframe
      ref={frame}
      title={`preview-${slug}`}
      src={toPageUrl(`effectpreview://${slug}?v=${encodeURIComponent(updatedAt)}&in=${language}`)}
      sandbox="allow-scripts"
      tabIndex={-1}
      aria-hidden
      data-ready={isReady || undefined}
      onLoad={() => setReady(true)}
    />
  );
}
