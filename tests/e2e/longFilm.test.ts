/*
 * Makes a film of twelve shots with a chat model of small limits, then has the canvas rebuilt and
 * loses the program in the middle of it. Orders for media are counted before and after: the
 * rebuilt canvas must be complete again without a single new one.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readOpenCanvas } from '../../common/canvas';
import { writeInParts } from '../doubles/production/writeInParts';
import { doubles, maker, openForEachFilm } from './wholeFilm';

openForEachFilm();

/**
 * Leaves out the chat, which goes on during the rebuild and would blur the count.
 */
const countOrders = () =>
  doubles.gateway.seen({ method: 'POST' }).filter(({ path }) => path !== '/v1/chat/completions').length;

function listMedia() {
  const { nodes } = readOpenCanvas(readFileSync(maker.path('canvas.json'), 'utf8'));
  return nodes.filter(({ type }) => /^ai(Image|Video|Audio|Sfx)$/.test(type));
}

test('a model with short answers makes a long film; its canvas is rebuilt across a crash, and nothing is paid twice', async () => {
  const { chat } = doubles.gateway;
  chat.limits = { context: 64_000, answer: 8192 };
  let writes = 0;
  let tellCrash = () => {};
  const crash = new Promise<void>((done) => {
    tellCrash = done;
  });
  writeInParts(chat, {
    letters: 2500,
    shots: 4,
    beforeWriting: (tool) => {
      // `++writes` is reached only for the canvas tool, so other tools do not count. The fifth
      // write falls into the rebuild, and its promise never settles, which holds the canvas half
      // written until the program is lost.
      if (tool !== 'write_canvas_json' || ++writes !== 5) return undefined;
      tellCrash();
      return new Promise(() => {});
    },
  });
  await maker.say('拍一支 12 秒的短片：老街，12 个镜头');
  await maker.approve('research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');
  await maker.generate();
  await maker.waitForCut();
  const [made, orders] = [listMedia().length, countOrders()];
  // One order for each medium, so nothing was tried twice before the crash either.
  expect(made).toBe(orders);

  await maker.say('重做画布：把画布推倒重建');
  await crash;
  await maker.lose();
  // Proves that the loss came midway; with a complete canvas, going on would show nothing.
  expect(listMedia().length).toBeLessThan(made);
  await maker.say('继续');
  await maker.approve('canvas.json');
  expect(listMedia().map(({ data }) => data.status)).toEqual(Array.from({ length: made }, () => 'done'));
  expect(countOrders()).toBe(orders);
});
