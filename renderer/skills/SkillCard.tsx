import type { CSSProperties, ReactNode } from 'react';
import { joinClassNames, onSinglePress } from '../widgets';
import './SkillCard.css';

interface SkillCardProps {
  icon: string;
  /** As somebody published it: one that is no colour gives none. */
  color: string;
  name: string;
  /** What it is good for. */
  text: string;
  /** The whole card opens it, but for its other buttons. */
  onOpen: () => void;
  /** A button beside the name; it comes under the pointer and with the focus. */
  corner?: ReactNode;
  footer?: ReactNode;
  /** With one line of text. */
  isLow?: boolean;
}

/** A skill or tool: sign, name, purpose. */
export function SkillCard({ icon, color, name, text, onOpen, corner, footer, isLow }: SkillCardProps) {
  return (
    <article
      className={joinClassNames('skill-card', isLow && 'skill-card--low')}
      style={{ '--skill-tone': color || 'var(--tl-text-faint)' } as CSSProperties}
    >
      <SkillSign icon={icon} />
      <h3>
        <button type="button" className="skill-card__open tl-one-line" onClick={onSinglePress(onOpen)}>
          {name}
        </button>
      </h3>
      {corner}
      <p className="skill-card__text" title={text}>
        {text}
      </p>
      {footer && <footer>{footer}</footer>}
    </article>
  );
}

/** On the ground of the skill's colour, which `--skill-tone` names. */
export function SkillSign({ icon }: { icon: string }) {
  return (
    <span className="skill-sign" aria-hidden>
      {icon || '🔧'}
    </span>
  );
}
