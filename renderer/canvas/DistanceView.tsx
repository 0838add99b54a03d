/*
 * Turns the zoom of the graph widget into a few coarse steps and hands them down, as contexts for
 * the nodes and as class names for the styles. It reads the widget's store and so needs a
 * ReactFlowProvider above it.
 */
import { useStore } from '@xyflow/react';
import type { ReactNode } from 'react';
import { joinClassNames } from '../widgets';
import { distanceOf, IsClose, IsCrowd, IsFar, isCrowdAt } from './parts/distance';
import { useTrustedSizes } from './useTrustedSizes';
import { useWholePoints } from './useWholePoints';

/** Around a graph: its nodes know how far away the user stands. The children are not drawn anew when that changes. */
export function DistanceView({ className, children }: { className?: string; children: ReactNode }) {
  // The third part of the transform is the zoom. The selector gives a step and not the number, so
  // panning, or zooming within one step, redraws nothing here.
  const distance = useStore(({ transform }) => distanceOf(transform[2]));
  const isCrowd = useStore(({ transform, nodes }) => isCrowdAt(transform[2], nodes.length));
  const isFar = distance === 'far' || distance === 'farther';
  useTrustedSizes();
  useWholePoints(isFar);
  return (
    <IsFar value={isFar}>
      <IsClose value={distance === 'close'}>
        <IsCrowd value={isCrowd}>
          <div
            className={joinClassNames(
              'canvas-view',
              isFar && 'canvas-view--far',
              distance === 'farther' && 'canvas-view--farther',
              className,
            )}
          >
            {children}
          </div>
        </IsCrowd>
      </IsClose>
    </IsFar>
  );
}
