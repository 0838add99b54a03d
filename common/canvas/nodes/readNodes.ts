/*
 * Reads facts off canvas nodes without changing them: how far the AI nodes are, which film a node
 * has, what a scene's markdown holds and which name to show. The functions share no state and
 * don't call each other. A text that is missing gives "", an absent field or the node's id.
 */
import { isPlainObject, textOf } from '../../json';
import type { CanvasNode } from '../CanvasDocument';
import { isAiNodeType, makesFilms, nodeHasResult } from './kinds';

export function countAiNodeProgress(nodes: readonly CanvasNode[]) {
  const progress = { total: 0, completed: 0, failed: 0 };
  for (const { type, data } of nodes) {
    if (!isAiNodeType(type)) continue;
    progress.total += 1;
    // The result is asked first, so a node with status "error" that still has one counts as
    // completed.
    if (nodeHasResult(type, data) || data.status === 'done') progress.completed += 1;
    else if (data.status === 'error') progress.failed += 1;
  }
  return progress;
}

/** The film that a node shows or has made; "" for every other node. */
export function nodeVideoUrl({ type, data }: Pick<CanvasNode, 'type' | 'data'>): string {
  if (!isPlainObject(data)) return '';
  if (type === 'video') return textOf(data.videoUrl) ?? '';
  return makesFilms(type) ? (textOf(data.resultVideoUrl) ?? '') : '';
}

/** A scene's text without its picture, and the address of that picture. */
export function splitSceneContent(content: unknown): { text: string; imageUrl?: string } {
  const markdown = textOf(content) ?? '';
  // Takes the first picture alone: in "a ![x](u) ![y](v)" the address is "u", and the second stays
  // in the text.
  const [image = '', imageUrl] = /!\[[^\]]*\]\(([^)]+)\)/.exec(markdown) ?? [];
  const text = markdown
    .replace(image, '')
    .replace(/\n{2,}/g, '\n')
    .trim();
  return { text, ...(imageUrl && { imageUrl }) };
}

export function nodeDisplayLabel({ id, data }: Pick<CanvasNode, 'id' | 'data'>): string {
  return textOf(data.label)?.trim() ? (data.label as string) : id;
}
