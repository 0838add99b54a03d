import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';
import { closeNodePanel } from './closeNodePanel';
import './PanelFrame.css';

interface PanelFrameProps extends Pick<ComponentProps<'section'>, 'ref' | 'onInput' | 'onKeyDown'> {
  /** What the panel is, for those who do not see it. */
  label: string;
  /** Before the title: the button that copies the node's id, or a sign. */
  lead: ReactNode;
  /** A `PanelTitle`, or words. */
  title: ReactNode;
  /** Buttons beside the one that closes. */
  actions?: ReactNode;
  tabs?: ReactNode;
  children: ReactNode;
  /** Never scrolls away: the button that starts the work, with what went wrong right above it. */
  foot?: ReactNode;
}

/** The one shape of all panels of the canvas. */
export function PanelFrame({ label, lead, title, actions, tabs, children, foot, ...rest }: PanelFrameProps) {
  const { t } = useTranslation();
  return (
    <section className="node-panel" aria-label={label} {...rest}>
      <header className="node-panel__head">
        {lead}
        {typeof title === 'string' ? <h2 className="node-panel__name tl-one-line">{title}</h2> : title}
        {actions}
        <IconButton label={t('common.close')} onClick={closeNodePanel}>
          <X size={16} />
        </IconButton>
      </header>
      {tabs && <div className="node-panel__tabs">{tabs}</div>}
      <div className="node-panel__body">{children}</div>
      {foot && <footer className="node-panel__foot">{foot}</footer>}
    </section>
  );
}

interface PanelTitleProps {
  value: string;
  label: string;
  placeholder?: string;
  onChange: (value: string) => void;
}

/** A field that looks like a title until it is touched. */
export function PanelTitle({ value, label, placeholder, onChange }: PanelTitleProps) {
  return (
    <input
      className="node-panel__title"
      value={value}
      aria-label={label}
      placeholder={placeholder}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
