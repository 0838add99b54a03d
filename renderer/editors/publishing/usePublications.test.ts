// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { type IpcResult, ipcFail, ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { t } from '../../language';
import { publicationOf, usePublications } from './usePublications';

/**
 * What is given as `more` lies beside content in the result; isError there makes callBrowserTool
 * throw the text.
 */
const texts = (text: string, more = {}) => ipcOk({ result: { content: [{ type: 'text', text }], ...more } });
const results = (...list: object[]) => texts(JSON.stringify({ results: list }));
/**
 * Reads the store anew at each call, because change puts a new object in place of the old
 * publication.
 */
const now = () => publicationOf(usePublications.getState().publications, 'p1');
const article = async () => ({ title: 'Tea', markdown: 'Tea' });

// Each row gives the answer of the tool, the expected text and the targets still chosen
// afterwards. The text is the end of a key under 'publishing.' or the literal words. In the second
// row b has no success but a draft, so it counts as refused in the text and is still not left for
// another try.
test.each<[string, IpcResult<{ result: unknown }>, string, string[]]>([
  [
    'all have it',
    results({ target: 'a', success: true }, { target: 'b', success: true }),
    'succeededText',
    [],
  ],
  [
    'one may have it, the other has a draft',
    results({ target: 'a', success: false, uncertain: true }, { target: 'b', success: false, draftUrl: 'x' }),
    `b；a: ${t('publishing.uncertainText')}`,
    [],
  ],
  [
    'one refuses',
    results({ target: 'a', success: true }, { target: 'b', success: false }),
    'partlyText',
    ['b'],
  ],
  ['nobody says anything', results(), 'allFailed', ['a', 'b']],
  ['an answer that is none', texts('<html>'), 'noAnswer', ['a', 'b']],
  ['nobody knows', ipcFail('timed out', 'TOOL_UNANSWERED'), 'unanswered', []],
  ['the tool gives a reason', texts('No browser', { isError: true }), 'No browser', ['a', 'b']],
  ['the server is away', ipcFail('not connected'), 'not connected', ['a', 'b']],
])('published: %s', async (_, answer, text, left) => {
  vi.spyOn(console, 'error').mockReturnValue();
  installTestBridge({ 'mcp:callTool': answer });
  const { change, publish } = usePublications.getState();
  // The rows share one store and one place, and each publish leaves its own targets behind, so
  // they are chosen afresh.
  change('p1', { targets: ['a', 'b'] });
  await publish('p1', article);
  const key = `publishing.${text}`;
  // Of the two targets, those not left count as done: ['b'] gives done 1 and failed 1. A key that
  // comes back unchanged has no translation, and the row's text is then compared as it stands.
  const words = t(key, { done: 2 - left.length, failed: left.length });
  expect(now()).toMatchObject({ isPublishing: false, targets: left });
  expect(now().outcome?.text).toBe(words === key ? text : words);
});

test('what was not confirmed is still said after the others were tried again', async () => {
  const uncertain = { target: 'a', success: false, uncertain: true };
  const { change, publish } = usePublications.getState();
  // The second round does not choose a, so publish carries its uncertain result over and puts it
  // before the new one.
  for (const [targets, answer] of [
    [['a', 'b'], results(uncertain, { target: 'b', success: false })],
    [['b'], results({ target: 'b', success: true })],
  ] as const) {
    installTestBridge({ 'mcp:callTool': answer });
    change('p1', { targets });
    await publish('p1', article);
  }
  expect(now().results).toEqual([uncertain, { target: 'b', success: true }]);
  // The store outlives this test and the next one uses the same place.
  change('p1', { results: [] });
});

test('two presses send one article', async () => {
  const bridge = installTestBridge({ 'mcp:callTool': results({ target: 'a', success: true }) });
  const { change, publish } = usePublications.getState();
  change('p1', { targets: ['a'] });
  // The first call sets isPublishing before its first await, so the second finds it set and
  // returns without asking the bridge.
  await Promise.all([publish('p1', article), publish('p1', article)]);
  expect(bridge.asked).toHaveLength(1);
});
