import { useStore, useStoreApi } from '@xyflow/react';
import { useMemo } from 'react';

/** Its edges lie at multiples of it, so that hardly any step of a drag moves them. */
const STEP = 5000;

/**
 * Lies under all nodes, unseen. Browsers join what stands apart into one drawing only where something lies between it, and
 * would else keep dozens of them.
 */
export function FarGround() {
  const graph = useStoreApi();
  const nodes = useStore((state) => state.nodes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the lookup tells nobody of its changes
  const [left, top, right, bottom] = useMemo(() => {
    const ends = [0, 0, 0, 0] as [number, number, number, number];
    for (const { internals, measured } of graph.getState().nodeLookup.values()) {
      const { x, y } = internals.positionAbsolute;
      ends[0] = Math.min(ends[0], x);
      ends[1] = Math.min(ends[1], y);
      ends[2] = Math.max(ends[2], x + (measured.width ?? 0));
      ends[3] = Math.max(ends[3], y + (measured.height ?? 0));
    }
    return ends.map((end, at) => (at < 2 ? Math.floor(end / STEP) : Math.ceil(end / STEP)) * STEP);
  }, [nodes, graph]) as [number, number, number, number];
  return <div className="far-ground" style={{ left, top, width: right - left, height: bottom - top }} />;
}
