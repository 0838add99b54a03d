/*
 * Turns a list of word changes into short lines of text, capped both in number and in length.
 */
import type { WordChange } from '../../common/canvas';

const MOST_CHANGES = 40;
const MOST_SIGNS = 300;

/** What reads otherwise than before, a line each, for agents. */
export function describeWordChanges(changes: readonly WordChange[]): string[] {
  const lines = changes.slice(0, MOST_CHANGES).map(describe);
  // The closing line gives the full total: 41 changes yield 40 lines and one that says 41.
  return changes.length > lines.length ? [...lines, `……共 ${changes.length} 处`] : lines;
}

function describe({ nodeId, name, shotId, field, before, after }: WordChange): string {
  const what = shotId === undefined ? `${name}（${nodeId}）` : `镜头 ${shotId}（${nodeId}）`;
  // Without a field the whole node came or went.
  if (field === undefined)
    return after === undefined ? `删除了${what}：${quote(before)}` : `新增了${what}：${quote(after)}`;
  return `${what}的 ${field}：${quote(after)}，原为 ${quote(before)}`;
}

const quote = (text = '') => `「${text.length > MOST_SIGNS ? `${text.slice(0, MOST_SIGNS)}…` : text}」`;
