import type { ReactNode } from 'react';
import { t } from '../language';
import { joinClassNames } from './joinClassNames';
import { type NoticeTone, ToneIcon } from './ToneIcon';
import './Status.css';

export type Tone = 'plain' | NoticeTone;

export function Badge({ tone = 'plain', children }: { tone?: Tone; children: ReactNode }) {
  return (
    <span className={joinClassNames('tl-badge', tone !== 'plain' && `tl-badge--${tone}`)}>{children}</span>
  );
}

/** A small round sign of a state; its words stand beside it. */
export function Dot({ tone = 'plain' }: { tone?: Tone }) {
  return <i className={joinClassNames('tl-dot', tone !== 'plain' && `tl-dot--${tone}`)} aria-hidden />;
}

export function Spinner({ label }: { label?: string }) {
  return label ? (
    <span className="tl-spinner" role="status" aria-label={label} />
  ) : (
    <span className="tl-spinner" aria-hidden />
  );
}

/** Says what is awaited, in the place where it will stand. */
export function Waiting({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <p className={joinClassNames('tl-waiting', className)} role="status">
      <Spinner />
      {children}
    </p>
  );
}

/** Beside the name of a text that is not in its file yet. */
export function UnsavedMark() {
  return <i className="tl-unsaved" role="img" aria-label={t('fileEditor.unsavedChanges')} />;
}

/** A line that tells of a state the user should know about. */
export function Notice({ tone = 'accent', children }: { tone?: NoticeTone; children: ReactNode }) {
  return (
    <div className={`tl-notice tl-notice--${tone}`} role={tone === 'danger' ? 'alert' : undefined}>
      <ToneIcon tone={tone} />
      {children}
    </div>
  );
}

/** What a list or page shows while it has nothing: what it is for, and what to do. */
export function EmptyState(props: { icon?: ReactNode; title: string; text?: ReactNode; action?: ReactNode }) {
  return (
    <div className="tl-empty">
      {props.icon}
      <p className="tl-empty__title">{props.title}</p>
      {props.text && <p>{props.text}</p>}
      {props.action}
    </div>
  );
}
