import './AuthorInitial.css';

/** Stands for the picture of an author. */
export function AuthorInitial({ name }: { name?: string }) {
  return (
    <span className="author-initial" aria-hidden>
      {authorInitial(name)}
    </span>
  );
}

export function authorInitial(name = ''): string {
  const [first = '?'] = name.trim();
  return first.toUpperCase();
}
