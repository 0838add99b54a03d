import { Globe } from 'lucide-react';
import { type SyntheticEvent, useContext, useState } from 'react';
import { useTranslation } from '../../language';
import { joinClassNames } from '../joinClassNames';
import { heldAddressOf } from './heldAddress';
import { FindAround } from './places';
import { useWebMediaHosts } from './useWebMediaHosts';
import './HeldMedia.css';

interface HeldMediaProps {
  /** The page address of a medium whose host is not allowed (`heldAddressOf` knows it). */
  address: string;
  caption?: string;
  /** Takes the room of the picture; else it stands in the line. */
  fill?: boolean;
}

/** In place of a medium of the web: what it shows and where it lies. One press loads all of the text or canvas. */
export function HeldMedia({ address, caption, fill }: HeldMediaProps) {
  const { t } = useTranslation();
  const findAround = useContext(FindAround);
  const [isLoading, setLoading] = useState(false);
  const url = heldAddressOf(address) ?? address;
  const { host } = new URL(url);

  function load(event: SyntheticEvent): void {
    // It may stand in a button, or in a node that a press selects.
    event.preventDefault();
    event.stopPropagation();
    if (isLoading) return;
    setLoading(true);
    void useWebMediaHosts
      .getState()
      .allow([url, ...findAround()])
      .finally(() => setLoading(false));
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: it may stand in a button, where no other can be
    <span
      role="button"
      tabIndex={0}
      className={joinClassNames('held-media', fill && 'held-media--fill')}
      title={t('webMedia.load', { host })}
      aria-busy={isLoading || undefined}
      onClick={load}
      onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && load(event)}
    >
      <Globe size={16} aria-hidden />
      {caption && <span className="held-media__caption">{caption}</span>}
      <span className="held-media__host">{host}</span>
    </span>
  );
}
