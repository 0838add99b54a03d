import { Star } from 'lucide-react';
import type { HTMLAttributes, ReactNode } from 'react';
import { joinClassNames } from './joinClassNames';
import './PictureCard.css';

interface PictureCardProps extends HTMLAttributes<HTMLElement> {
  /** What pressing the picture opens. */
  label: string;
  onOpen: () => void;
  picture: ReactNode;
  /** Over the upper left corner. */
  badges?: ReactNode;
  /** A star among the badges, by this name. */
  star?: string | false;
  /** Over the lower edge: always there. */
  text?: ReactNode;
  /** Over `text`, under the pointer and with the focus. */
  more?: ReactNode;
}

/** A picture of a wall, all of it a button. What lies on it is white, in both themes. */
export function PictureCard(props: PictureCardProps) {
  const { label, onOpen, picture, badges, star, text, more, className, ...rest } = props;
  return (
    <article {...rest} className={joinClassNames('picture-card', className)}>
      {picture}
      <span className="picture-card__badges">
        {star && (
          <span role="img" aria-label={star} title={star}>
            <Star size={12} />
          </span>
        )}
        {badges}
      </span>
      <button type="button" className="picture-card__open" aria-label={label} onClick={onOpen} />
      <div className="picture-card__text">
        {more && <div className="picture-card__more">{more}</div>}
        {text}
      </div>
    </article>
  );
}
