/*
 * Writes a large canvas in several calls. Each pass works out the whole plan afresh, takes off
 * what the briefing and the earlier calls already hold, and sends the next few shots with their
 * media. Nothing is kept between passes: the talk itself is the record of progress, and once no
 * shot is left, a closing sentence ends the work.
 */
import type { StoryboardShot } from '../../../common/storyboard';
import type { ChatReply } from '../gateway';
import { canvasOf } from './canvasOf';
import { listVoices } from './graphBuilder';
import { readFiles, say, type Talk, use } from './Talk';

/** Which shot a node belongs to. */
const shotOf = (nodeId: string) => /-(S\d+)-\w+$/.exec(nodeId)?.[1];

/** Lays out some shots at a time, and leaves alone what stands on the canvas. */
export function layOutInParts(talk: Talk, most: number): ChatReply {
  const storyboard =
    /===== storyboard\.md =====\n([\s\S]*?)\n===== storyboard/.exec(talk.wish)?.[1] ??
    talk.read('storyboard.md');
  const prompts = talk.read('assets-prompts.md');
  if (!storyboard || !prompts) return readFiles('storyboard.md', 'assets-prompts.md');
  const voices = listVoices(talk.system);
  const plan = canvasOf({ script: '', storyboard, prompts, voices, wish: '', portrait: '' });

  const writes = talk.calls.filter(({ name }) => name === 'write_canvas_json');
  if (writes.some(({ answer }) => answer.success !== true))
    return say(`画布没有写成：${writes.at(-1)?.text}`);
  const written = writes.flatMap(({ arguments: given }) => given.nodes as (typeof plan)['nodes']);
  // A rebuild ignores the outline, so shots that stand there are laid out anew.
  const isRebuilt = /修改要求：.*重建/.test(talk.wish);
  // The briefing shows the canvas as it stands.
  const outline = isRebuilt ? '' : talk.wish;
  const ids = new Set([
    ...[...outline.matchAll(/ (node-[\w-]+) \(/g)].map(([, id]) => id),
    ...written.map(({ id }) => id),
  ]);
  const rows = new Set([
    ...[...outline.matchAll(/^\d+\. (S\d+), /gm)].map(([, id]) => id),
    ...written.flatMap(({ data }) => ((data.shots ?? []) as StoryboardShot[]).map(({ id }) => id)),
  ]);
  const board = plan.nodes.find(({ type }) => type === 'storyboard')!;
  // With a limit of 4, ten shots go out as 4, 4 and 2; the pass after that finds none and ends.
  const shots = (board.data.shots as StoryboardShot[]).filter(({ id }) => !rows.has(id)).slice(0, most);
  if (shots.length === 0) return say('画布已写好。');

  const isNext = new Set(shots.map(({ id }) => id));
  // A node without a shot in its id is counted to the first shot of this batch, so it goes out
  // with the first write.
  const media = plan.nodes.filter(
    ({ id }) => !ids.has(id) && id !== board.id && isNext.has(shotOf(id) ?? shots[0]!.id),
  );
  const nodes = [{ ...board, data: { ...board.data, shots } }, ...media];
  const added = new Set(nodes.flatMap(({ id }) => (ids.has(id) ? [] : id)));
  const edges = plan.edges.filter(({ target }) => added.has(target));
  // Only the first write of a rebuild may replace: a later one would wipe the batches before it.
  return use('write_canvas_json', { mode: isRebuilt && !writes.length ? 'replace' : 'append', nodes, edges });
}
