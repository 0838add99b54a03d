import type { PointerEvent, ReactNode } from 'react';
import { joinClassNames } from '../../widgets';

interface StoryboardColumnHeaderProps {
  column: string;
  isActive: boolean;
  onPress: (column: string, event: PointerEvent) => void;
  children: ReactNode;
}

/** The name of a column, and at its right edge the place to drag it wider. */
export function StoryboardColumnHeader({ column, isActive, onPress, children }: StoryboardColumnHeaderProps) {
  return (
    <span className="storyboard-node__column">
      {children}
      <i
        className={joinClassNames(
          'storyboard-node__col-resizer nodrag nopan',
          isActive && 'storyboard-node__col-resizer--active',
        )}
        onPointerDown={(event) => onPress(column, event)}
      />
    </span>
  );
}
