import type { ReactNode } from 'react';

interface ToolJobProps {
  icon: ReactNode;
  /** What it works with. */
  sense: 'seen' | 'heard' | 'words';
  name: string;
  /** How far it is, in a word or a figure. */
  state?: ReactNode;
  isOpen: boolean;
  onOpen: () => void;
  /** There is nothing to work on yet; `state` says what is missing. */
  waits?: boolean;
  /** Its fields, or its progress, which shows in a closed card too. */
  children?: ReactNode;
}

/** Where one window does two things, each has a card. The open one has the right side. */
export function ToolJob({ icon, sense, name, state, isOpen, onOpen, waits, children }: ToolJobProps) {
  return (
    <section className="tool-job" data-open={isOpen || undefined} data-waits={waits || undefined}>
      <button
        type="button"
        className={`tool-job__name tl-sense--${sense}`}
        aria-pressed={isOpen}
        disabled={waits}
        onClick={onOpen}
      >
        {icon}
        <b>{name}</b>
        <span className="tl-figures">{state}</span>
      </button>
      {children && <div className="tool-job__body">{children}</div>}
    </section>
  );
}
