/*
 * Checks that a finished node takes over the model that replaced the ordered one only while it
 * still names the ordered one.
 */
import { expect, test } from 'vitest';
import { withTaskResult } from './withTaskResult';

test.each([
  ['goes on with the model that has made its medium', 'old', 'new'],
  ['keeps another one that was picked meanwhile', 'picked', 'picked'],
])('a node %s', (_case, model, expected) => {
  const node = { id: 'n', type: 'aiImage', position: { x: 0, y: 0 }, data: { status: 'generating', model } };
  const otherModel = { ordered: 'old', taken: 'new' };
  const done = withTaskResult(node as never, { status: 'done', resultImageUrl: 'a.png', otherModel });
  // The exchange itself must not end up in the data.
  expect(done.data).toEqual({ status: 'done', model: expected, resultImageUrl: 'a.png' });
});
