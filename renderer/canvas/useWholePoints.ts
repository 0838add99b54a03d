import { type ReactFlowState, useStoreApi } from '@xyflow/react';
import { useEffect } from 'react';

/**
 * Keeps the view on whole points of the screen. What the browser only has to move would be blurred between two of them,
 * and drawn anew at each step when there are letters in it.
 */
export function useWholePoints(isOn: boolean): void {
  const graph = useStoreApi();
  useEffect(() => {
    if (!isOn) return;
    settle(graph.getState());
    const stop = graph.subscribe((now, before) => {
      if (now.transform !== before.transform) settle(now);
    });
    return () => {
      stop();
      viewOf(graph.getState())?.style.removeProperty('translate');
    };
  }, [isOn, graph]);
}

const viewOf = ({ domNode }: ReactFlowState) => domNode?.querySelector<HTMLElement>('.react-flow__viewport');

function settle(state: ReactFlowState): void {
  const [x, y] = state.transform;
  viewOf(state)?.style.setProperty('translate', `${toPoint(x)}px ${toPoint(y)}px`);
}

const toPoint = (length: number) => Math.round(length * devicePixelRatio) / devicePixelRatio - length;
