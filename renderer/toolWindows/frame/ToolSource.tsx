import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Button, Thumbnail } from '../../widgets';

interface ToolSourceProps {
  name: string;
  /** Size, length and the like, in one line. */
  facts?: ReactNode;
  /** The address of the picture itself, or of the film, whose beginning then shows. */
  picture?: string;
  film?: string;
  /** Stands there for what has no picture. */
  icon?: ReactNode;
  changeLabel: string;
  onChange: () => void;
  onClear?: () => void;
  /** Both buttons are off; a text says why. */
  locked?: string | boolean;
}

/** What the user gave a tool: its picture, name and facts, and the way to give another. */
export function ToolSource(props: ToolSourceProps) {
  const { t } = useTranslation();
  const { name, picture, film, locked } = props;
  const lock = { disabled: !!locked, title: typeof locked === 'string' ? locked : undefined };
  return (
    <section className="tool-source">
      {picture && !film ? (
        <Thumbnail url={picture} width={112} />
      ) : (
        <span className="tl-thumbnail">
          {film ? <video src={`${film}#t=0.1`} preload="metadata" muted tabIndex={-1} /> : props.icon}
        </span>
      )}
      <h2 className="tl-few-lines" title={name}>
        {name}
      </h2>
      <p className="tl-figures">{props.facts}</p>
      <footer>
        <Button {...lock} onClick={props.onChange}>
          {props.changeLabel}
        </Button>
        {props.onClear && (
          <Button tone="quiet" {...lock} onClick={props.onClear}>
            {t('tools.window.clear')}
          </Button>
        )}
      </footer>
    </section>
  );
}
