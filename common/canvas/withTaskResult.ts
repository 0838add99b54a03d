import type { NodeResultFields } from '../generation/kinds';
import type { CanvasNode } from './CanvasDocument';

/** How a generation of a node ended. */
export interface NodeResult extends NodeResultFields {
  status: 'done' | 'error' | 'cancelled';
  errorMessage?: string;
}

/**
 * The node with what its generation gave. A later failure leaves an earlier result in place, with the message
 * beside it.
 */
export function withTaskResult(node: CanvasNode, result: NodeResult): CanvasNode {
  const { status, errorMessage, ...fields } = result;
  if (status === 'error') {
    const { resultVideoUrl, resultAudioPath, resultImageUrl, resultText } = node.data;
    const hasResult = Boolean(resultVideoUrl || resultAudioPath || resultImageUrl || resultText);
    const message = errorMessage || (hasResult ? 'Generation failed' : undefined);
    const data = { ...node.data, status: hasResult ? 'done' : 'error' };
    return { ...node, data: message ? { ...data, errorMessage: message } : data };
  }
  const made = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '');
  const data: CanvasNode['data'] = { ...node.data, ...Object.fromEntries(made), status };
  delete data.errorMessage;
  return { ...node, data };
}
