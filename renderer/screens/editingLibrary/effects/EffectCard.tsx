import { memo, useEffect, useState } from 'react';
import type { EffectPack } from '../../../../common/compositions';
import { useTranslation } from '../../../language';
import { CopyText } from '../../../widgets';
import { EffectPreviewFrame } from './EffectPreviewFrame';
import { EFFECT_CATEGORY_LABEL_KEYS } from './effectCategories';

interface EffectCardProps {
  entry: EffectPack;
  /** From the left. */
  position: number;
  /** Nothing is being scrolled. */
  mayBegin: boolean;
  isChosen: boolean;
  onOpen: (entry: EffectPack) => void;
}

/** An effect stands finished; it plays under the pointer and the focus. */
export const EffectCard = memo(function EffectCard({
  entry,
  position,
  mayBegin,
  isChosen,
  onOpen,
}: EffectCardProps) {
  const { t } = useTranslation();
  const { name, slug, category, tags, sceneTags } = entry;
  const hasFrame = useFrame(mayBegin, position);
  const [isPointedAt, setPointedAt] = useState(false);
  const [isFocused, setFocused] = useState(false);
  return (
    <li className="effect-card" data-chosen={isChosen || undefined}>
      <div
        className="effect-preview"
        onPointerEnter={() => setPointedAt(true)}
        onPointerLeave={() => setPointedAt(false)}
      >
        {hasFrame && <EffectPreviewFrame entry={entry} plays={isPointedAt || isFocused} />}
        <button
          type="button"
          className="effect-card__open"
          aria-label={t('editingLibrary.effects.viewDetail', { name })}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          onClick={() => onOpen(entry)}
        >
          <span>{t('editingLibrary.effects.view')}</span>
        </button>
      </div>
      <div className="effect-card__name">
        <h2 className="tl-one-line" title={name}>
          {name}
        </h2>
        <CopyText
          text={slug}
          label={t('editingLibrary.copySlug')}
          done={t('editingLibrary.effects.copied')}
        />
      </div>
      <p className="effect-card__facts tl-one-line">
        {[t(EFFECT_CATEGORY_LABEL_KEYS[category]), ...tags.slice(0, 3), ...sceneTags].join(' · ')}
      </p>
    </li>
  );
});

/** Pages that begin one by one hold nothing up. */
const APART_MS = 34;

/** A page takes a while to begin, and would hold up the scrolling: it waits for its end. One that is there stays. */
function useFrame(mayBegin: boolean, position: number): boolean {
  const [hasBegun, setBegun] = useState(false);
  useEffect(() => {
    if (!mayBegin) return;
    const turn = setTimeout(() => setBegun(true), position * APART_MS);
    return () => clearTimeout(turn);
  }, [mayBegin, position]);
  return hasBegun;
}
