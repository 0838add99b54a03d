import { ArrowDown, ArrowLeft, ArrowRight, ArrowUp, type LucideIcon } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import './GuideWelcome.css';

const HIGHLIGHT_MS = 2000;

/** What lies around the talk. Each card stands on the side of the window it speaks of. */
const LAYOUT_CARDS: [region: string, Icon: LucideIcon][] = [
  ['top', ArrowUp],
  ['right', ArrowRight],
  ['left', ArrowLeft],
  ['bottom', ArrowDown],
];

/** In place of a talk that has not begun. A card lights up what it tells of for a moment. */
export function GuideWelcome() {
  const { t } = useTranslation();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { setGuideHighlight } = useProjectStore.getState();
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      setGuideHighlight(null);
    },
    [setGuideHighlight],
  );

  function highlight(region: string): void {
    clearTimeout(timer.current);
    setGuideHighlight(region);
    timer.current = setTimeout(() => setGuideHighlight(null), HIGHLIGHT_MS);
  }

  return (
    <section className="guide-welcome">
      <div className="guide-welcome__middle">
        <h2>{t('guide.welcome')}</h2>
        <p>{t('guide.layoutHint')}</p>
      </div>
      {LAYOUT_CARDS.map(([region, Icon]) => (
        <button
          key={region}
          type="button"
          className={`guide-card guide-card--${region}`}
          onClick={() => highlight(region)}
        >
          <Icon size={20} aria-hidden />
          <b>{t(`guide.layout.${region}.title`)}</b>
          <small>{t(`guide.layout.${region}.text`)}</small>
        </button>
      ))}
    </section>
  );
}
