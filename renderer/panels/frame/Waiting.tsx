import './Waiting.css';

/** "Generating", and three dots that say it goes on. */
export function Waiting({ text }: { text: string }) {
  return (
    <span className="waiting">
      {text.replace(/(\.{3}|…)$/, '')}
      <i aria-hidden />
      <i aria-hidden />
      <i aria-hidden />
    </span>
  );
}
