import { memo } from 'react';
import { joinClassNames } from './joinClassNames';
import './NodeShimmer.css';

interface NodeShimmerProps {
  /** What is being made. */
  ariaLabel: string;
  className?: string;
}

/** The shape of what is being made: a picture and two lines. Takes the room it is given. */
export const NodeShimmer = memo(function NodeShimmer({ ariaLabel, className }: NodeShimmerProps) {
  return (
    <div
      className={joinClassNames('tl-shimmer', className)}
      role="status"
      aria-live="polite"
      aria-label={ariaLabel}
    >
      <i className="tl-shimmer__picture" />
      <i />
      <i className="tl-shimmer__end" />
    </div>
  );
});
