/*
 * Checks which reason `findHeldUp` gives, if any, for not ordering a single node again. Each test
 * starts from a fresh home with one project and goes through `whyAfter`, which writes the canvas
 * file, fakes the task queue and reads the answer for node `n`. The tables vary how the order
 * ended, what the node says, and the settings.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { sourcesOf } from '../../common/canvas';
import type { Place } from '../../common/project';
import { AI_MUSIC_MODEL_ID } from '../../common/settings';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { markGatewayChoices, updateSettings } from '../settings';
import { taskQueueService } from '../tasks';
import { findHeldUp } from './findHeldUp';

const place: Place = { scope: 'single', projectId: 'p' };

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
});

/** What holds up a node whose last order, for what it says now, has ended like this. */
async function whyAfter(type: string, data: object, end?: object, change: object = {}, more: object = {}) {
  const nodes = [{ id: 'n', type, position: { x: 0, y: 0 }, data: { status: 'error', model: 'm', ...data } }];
  // The trip through JSON drops undefined fields, as storing a task does; `findHeldUp` does the
  // same to the present sources before it compares them.
  const orderedFrom = JSON.parse(JSON.stringify(sourcesOf('n', { nodes }) ?? {}));
  const args = { projectId: 'p', nodeId: 'n', model: 'm', orderedFrom, ...more };
  const task = { id: 't', args, status: 'failed' };
  // Only now, after `orderedFrom` was taken: with "Sea" changed to "Fog" the task still remembers
  // "Sea", so the two differ.
  Object.assign(nodes[0]!.data, change);
  putFile('p', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
  // The queue counts as open even when empty, since a node without a task is looked at for an
  // order from elsewhere only then.
  const spies = [
    vi.spyOn(taskQueueService, 'isOpen', 'get').mockReturnValue(true),
    vi.spyOn(taskQueueService, 'getQueue').mockReturnValue(end ? ([{ ...task, ...end }] as never) : []),
  ];
  onTestFinished(() => spies.forEach((spy) => void spy.mockRestore()));
  return (await findHeldUp(place)).n?.why;
}

/**
 * `refusal(400, 'Unknown voice')` ends in "(HTTP 400): Unknown voice", from which `findRefusal`
 * reads the code and the reason apart. Without a reason the text stops at the bracket.
 */
const refusal = (status: number, reason = '') => ({
  error: `Video task creation failed (HTTP ${status})${reason && `: ${reason}`}`,
});

test.each<[string, object, string | undefined]>([
  ['had no answer', { error: 'reset', result: { orderedAt: 1 } }, 'unanswered'],
  ['was of a content that nobody wants', refusal(400, 'No faces of people'), 'refused'],
  ['named a model that is not known', refusal(503, 'model_not_found: film-9'), 'refused'],
  ['ended with a film against the rules', { error: 'Content policy violation' }, 'refused'],
  ['could not be paid', refusal(403, '余额不足'), undefined],
  ['came with an old key', refusal(400, 'Invalid API key'), undefined],
  ['came too early', refusal(400, 'Too many requests, try again later'), undefined],
  ['met a broken service', refusal(502), undefined],
  ['has made something', { status: 'completed' }, undefined],
])('a film whose order %s', async (_, end, why) => {
  expect(await whyAfter('aiVideo', { prompt: 'Sea' }, end)).toBe(why);
});

test.each([{ prompt: 'Fog' }, { model: 'other' }])(
  'a refusal holds until the node changes: %j',
  async (change) => {
    expect(await whyAfter('aiVideo', { prompt: 'Sea' }, refusal(400), change)).toBeUndefined();
  },
);

// No `end` is given, so the queue is empty and the node's own `status` and `orderedFrom` must
// decide.
test.each<[string, object, string | undefined]>([
  ['is under way', { status: 'idle', orderedFrom: {} }, 'unanswered'],
  ['was refused', { orderedFrom: {} }, undefined],
  ['never went out', { status: 'idle' }, undefined],
])('a film whose order on another machine %s', async (_, data, why) => {
  expect(await whyAfter('aiVideo', { prompt: 'Sea', ...data })).toBe(why);
});

test.each<[string, object, string | undefined]>([
  ['aiImage', { model: '' }, 'noModel'],
  // It may lie in the library.
  ['aiSfx', { model: '', status: 'idle' }, undefined],
  ['aiSfx', { model: '' }, 'noModel'],
  ['aiVoiceClone', {}, 'noStorage'],
  ['aiMusic', {}, undefined],
  ['aiMusic', { model: AI_MUSIC_MODEL_ID }, 'noModel'],
])('without an account and settings, %s with %j', async (type, data, why) => {
  expect(await whyAfter(type, { prompt: 'Sea', ...data })).toBe(why);
});

test('what one gateway has refused may be had once another, or another voice, is chosen', async () => {
  // Taken before the settings change, so the first call finds the same mark and the refusal holds.
  // The new `ownVoices` changes the mark, and the old refusal no longer counts.
  const orderedWith = await markGatewayChoices();
  const refused = () =>
    whyAfter(
      'aiAudio',
      { prompt: 'Hi', voice: 'Cherry' },
      refusal(400, 'Unknown voice'),
      {},
      { orderedWith },
    );
  expect(await refused()).toBe('refused');
  await updateSettings(({ newApi, ...settings }) => ({
    ...settings,
    newApi: { ...newApi, ownVoices: 'alloy' },
  }));
  expect(await refused()).toBeUndefined();
});
