import type { CanvasNode } from './CanvasDocument';

/** How a generation of a node ended. */
export interface NodeResult {
  status: 'done' | 'error';
  resultVideoUrl?: string;
  resultAudioPath?: string;
  /** Seconds. */
  resultDuration?: number;
  errorMessage?: string;
}

/**
 * The node with what its generation gave. A later failure leaves an earlier result in place, with the message
 * beside it.
 */
export function withTaskResult(node: CanvasNode, result: NodeResult): CanvasNode {
  const data = { ...node.data };
  if (result.status === 'error') {
    const hasResult = Boolean(data.resultVideoUrl || data.resultAudioPath);
    data.status = hasResult ? 'done' : 'error';
    if (result.errorMessage || hasResult) data.errorMessage = result.errorMessage || 'Generation failed';
    return { ...node, data };
  }
  if (result.resultVideoUrl) data.resultVideoUrl = result.resultVideoUrl;
  if (result.resultAudioPath) data.resultAudioPath = result.resultAudioPath;
  if (result.resultDuration !== undefined) data.resultDuration = result.resultDuration;
  data.status = 'done';
  delete data.errorMessage;
  return { ...node, data };
}
