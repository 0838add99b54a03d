import type { ReactNode } from 'react';
import './Card.css';

/** A group of settings under a title of its own. */
export function Card(props: {
  icon?: ReactNode;
  title?: ReactNode;
  text?: ReactNode;
  action?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className="settings-card">
      {(props.title || props.action) && (
        <header className="settings-card__head">
          {props.icon}
          <div>
            <h3>{props.title}</h3>
            {props.text && <p>{props.text}</p>}
          </div>
          {props.action}
        </header>
      )}
      {props.children}
    </div>
  );
}

/** One setting: what it is on the left, its control on the right. */
export function Row(props: { label: ReactNode; hint?: ReactNode; children?: ReactNode }) {
  return (
    <div className="settings-row">
      <div className="settings-row__label">
        {props.label}
        {props.hint && <small>{props.hint}</small>}
      </div>
      {props.children}
    </div>
  );
}
