import './FeedSign.css';

/** The first letter of a source: it tells more than the same sign before each of them. */
export function FeedSign({ title }: { title: string | undefined }) {
  const [letter = '?'] = (title ?? '').trim();
  return (
    <span className="feed-sign" aria-hidden>
      {letter}
    </span>
  );
}
