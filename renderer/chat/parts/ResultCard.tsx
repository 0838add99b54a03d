import type { ReactNode } from 'react';
import { joinClassNames } from '../../widgets';

interface ResultCardProps {
  sign: ReactNode;
  tone?: 'done' | 'danger' | 'warning';
  title: ReactNode;
  detail?: ReactNode;
  /** The whole of what the detail cuts short. */
  hint?: string;
  /** The ways on. */
  children?: ReactNode;
  role?: string;
}

/** A result with something to do: what it is at the left, the way on at the right. */
export function ResultCard({ sign, tone, title, detail, hint, children, role }: ResultCardProps) {
  return (
    <section className={joinClassNames('result-card', tone && `result-card--${tone}`)} role={role}>
      <span className="result-card__sign">{sign}</span>
      <div className="result-card__text" title={hint}>
        <b>{title}</b>
        {detail && <small>{detail}</small>}
      </div>
      {children && <div className="result-card__actions">{children}</div>}
    </section>
  );
}
