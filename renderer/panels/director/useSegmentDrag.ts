import { type PointerEvent, useRef, useState } from 'react';
import { type LtxDirectorTimeline, snapThresholdFrames } from '../../../common/generation';
import { type DragPart, type DragSurroundings, dragSegment, type SegmentDrag } from './dragSegment';

/** A press that moves less than this is a click. In pixels. */
const CLICK_SLACK = 3;

interface Drag extends SegmentDrag, DragSurroundings {
  pointerId: number;
  pressedX: number;
  hasBegun: boolean;
}

interface DragOptions {
  timeline: LtxDirectorTimeline;
  surroundings(): Omit<DragSurroundings, 'snapFrames'>;
  /** The hand has let go: what it left. */
  onDrop(timeline: LtxDirectorTimeline): void;
}

/**
 * Segments under the hand. Until it lets go, only the timeline that is shown changes, and the canvas hears nothing: each
 * step costs one drawing of what moved.
 */
export function useSegmentDrag({ timeline, surroundings, onDrop }: DragOptions) {
  const [drag, setDrag] = useState<Drag>();
  // Several moves may come before one drawing.
  const latest = useRef<Drag>(undefined);
  const set = (next: Drag | undefined) => {
    latest.current = next;
    setDrag(next);
  };
  const dragged = (held: Drag | undefined) => (held?.hasBegun ? dragSegment(timeline, held, held) : timeline);
  /** The lanes hold the pointer, so that it is followed outside of them too. */
  const frameAt = ({ clientX, currentTarget }: PointerEvent, visibleFrames: number) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    return { frame: ((clientX - left) / Math.max(1, width)) * visibleFrames, width };
  };

  return {
    timeline: dragged(drag),
    part: drag?.hasBegun ? drag.part : undefined,
    /** The scale stays while the hand holds a segment; else a timeline that grows would run away under it. */
    visibleFrames: drag?.visibleFrames,
    begin(event: PointerEvent, held: { part: DragPart; segmentId: string; rightId?: string }): void {
      event.currentTarget.setPointerCapture(event.pointerId);
      const around = surroundings();
      const { frame, width } = frameAt(event, around.visibleFrames);
      set({
        ...held,
        ...around,
        from: frame,
        to: frame,
        snapFrames: snapThresholdFrames(width, around.visibleFrames),
        pointerId: event.pointerId,
        pressedX: event.clientX,
        hasBegun: false,
      });
    },
    cancel: () => set(undefined),
    handlers: {
      onPointerMove(event: PointerEvent): void {
        const held = latest.current;
        if (held?.pointerId !== event.pointerId) return;
        if (!held.hasBegun && Math.abs(event.clientX - held.pressedX) < CLICK_SLACK) return;
        set({ ...held, hasBegun: true, to: frameAt(event, held.visibleFrames).frame });
      },
      onPointerUp({ pointerId }: PointerEvent): void {
        const held = latest.current;
        if (held?.pointerId !== pointerId) return;
        const left = dragged(held);
        set(undefined);
        if (left !== timeline) onDrop(left);
      },
      onPointerCancel({ pointerId }: PointerEvent): void {
        if (latest.current?.pointerId === pointerId) set(undefined);
      },
    },
  };
}
