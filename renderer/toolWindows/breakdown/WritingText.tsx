import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import { MarkdownView } from '../../widgets';

/** From here on a reader is at the end, and stays there while the text grows. */
const NEAR_END = 80;

/** What a model writes, as it comes. It follows the last line until the reader scrolls up. */
export function WritingText({ text }: { text: string }) {
  const { t } = useTranslation();
  const article = useRef<HTMLElement>(null);
  const isAtEnd = useRef(true);

  useEffect(() => {
    const box = article.current?.parentElement;
    if (!box || !article.current) return;
    const note = () => {
      isAtEnd.current = box.scrollHeight - box.scrollTop - box.clientHeight < NEAR_END;
    };
    const follow = () => {
      if (isAtEnd.current) box.scrollTop = box.scrollHeight;
    };
    const growth = new ResizeObserver(follow);
    growth.observe(article.current);
    box.addEventListener('scroll', note, { passive: true });
    return () => {
      growth.disconnect();
      box.removeEventListener('scroll', note);
    };
  }, []);

  return (
    <article ref={article} className="breakdown-text" aria-label={t('vudezi.log')}>
      <MarkdownView content={text} readFrom="end" isAnimating />
    </article>
  );
}
