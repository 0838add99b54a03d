import { type ReactNode, useState } from 'react';
import { toThumbnailUrl } from '../../common/assets';
import { joinClassNames } from './joinClassNames';
import { useMediaPageUrl } from './mediaAddress';
import { HeldMedia, heldAddressOf } from './webMedia';
import './Thumbnail.css';

interface ThumbnailProps {
  /** A picture's or film's stored or page address. */
  url: string;
  /** How wide it is drawn, in CSS pixels. */
  width: number;
  alt?: string;
  /** Shows all of it, in its own shape, in place of filling the frame. */
  whole?: boolean;
  /** Stands there when there is no picture after all. */
  children?: ReactNode;
}

/** A picture, or a film's first frame, in the size it is drawn in. It loads when it comes near, and fades in over the stage. */
export function Thumbnail({ url, width, alt = '', whole, children }: ThumbnailProps) {
  const address = toThumbnailUrl(useMediaPageUrl(url), width * (globalThis.devicePixelRatio || 1));
  const [state, setState] = useState<{ address: string; is: 'loaded' | 'failed' }>();
  const now = state?.address === address ? state.is : undefined;
  if (heldAddressOf(address)) return <HeldMedia address={address} caption={alt} fill />;
  if (now === 'failed') return children;
  return (
    <span className={joinClassNames('tl-thumbnail', whole && 'tl-thumbnail--whole')}>
      <img
        key={address}
        src={address}
        alt={alt}
        loading="lazy"
        decoding="async"
        draggable={false}
        // Many sites hand their pictures to no other page.
        referrerPolicy="no-referrer"
        data-loaded={now && ''}
        onLoad={() => setState({ address, is: 'loaded' })}
        onError={() => setState({ address, is: 'failed' })}
      />
    </span>
  );
}
