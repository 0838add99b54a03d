import { type ComponentProps, type ReactNode, useRef } from 'react';
import { joinClassNames } from '../../widgets';
import './MarkedTextarea.css';

interface MarkedTextareaProps extends ComponentProps<'textarea'> {
  /** The text once more, with its marks. */
  children: ReactNode;
}

/** A field in which parts of the text stand out: `mark` elements lie under what is typed, in the same places. */
export function MarkedTextarea({ children, className, ...field }: MarkedTextareaProps) {
  const looks = useRef<HTMLDivElement>(null);
  return (
    <div className={joinClassNames('marked-textarea', className)}>
      <div ref={looks} className="marked-textarea__looks" aria-hidden>
        {children}
        {/* A line end at the end of the text has a line of its own. */}
        {'\n'}
      </div>
      <textarea
        onScroll={({ currentTarget: { scrollLeft, scrollTop } }) =>
          looks.current?.scrollTo(scrollLeft, scrollTop)
        }
        {...field}
      />
    </div>
  );
}
