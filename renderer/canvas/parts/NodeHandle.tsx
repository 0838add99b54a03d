import { Handle, type Position, useNodeId } from '@xyflow/react';
import { useContext, useDeferredValue } from 'react';
import { IsFar } from './distance';

interface NodeHandleProps {
  type: 'source' | 'target';
  position: Position;
  id: string;
}

/**
 * Where links begin and end. From afar nobody can hit it, and a thousand handles that listen to every move of the
 * canvas are half of what a move costs: a plain mark then keeps the place, which the graph widget reads from the page.
 */
export function NodeHandle({ type, position, id }: NodeHandleProps) {
  const nodeId = useNodeId();
  // Not in the middle of a turn of the wheel.
  const isFar = useDeferredValue(useContext(IsFar));
  if (!isFar) return <Handle type={type} position={position} id={id} />;
  return (
    <div
      className={`react-flow__handle react-flow__handle-${position} ${type}`}
      data-handleid={id}
      data-nodeid={nodeId}
      data-handlepos={position}
    />
  );
}
