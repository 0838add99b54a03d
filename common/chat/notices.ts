import { isPlainObject, textOf, tryParseJson } from '../json';

/** Older messages of a conversation gave way to notes on them. */
export interface ContextMemoryNotice {
  operationType: 'observation' | 'reflection';
  messagesActivated: number;
  tokensActivated: number;
  observationTokens: number;
  /** ISO time. */
  activatedAt: string;
}

/** A composition that an agent sent to the renderer is finished. */
export interface ZeravuraruRenderReady {
  projectId: string;
  taskId: string;
  outputPath?: string;
  episodeId?: string;
}

/** Nothing for a text of any other shape. */
export function parseRenderReady(content: string): ZeravuraruRenderReady | undefined {
  const value = tryParseJson(content);
  if (!isPlainObject(value)) return undefined;
  const projectId = textOf(value.projectId);
  const taskId = textOf(value.taskId);
  if (!projectId || !taskId) return undefined;
  return { projectId, taskId, outputPath: textOf(value.outputPath), episodeId: textOf(value.episodeId) };
}
