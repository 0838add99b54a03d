/** One sentence for the user. What was said to an agent stands behind it, for who wants to know. */
export function FoldedFault({ text, className }: { text: string; className?: string }) {
  const [sentence, ...rest] = text.trim().split('\n');
  if (rest.length === 0) return <span className={className}>{sentence}</span>;
  return (
    <details className={className ? `folded-fault ${className}` : 'folded-fault'}>
      <summary>{sentence}</summary>
      {rest.join('\n').trim()}
    </details>
  );
}
