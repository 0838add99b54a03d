// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ZeravuraruLintFinding, ZeravuraruLintResult } from '../../../common/compositions';
import { type ProjectRecord, placeAtWork } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useProjectStore } from '../../stores';
import { ZeravuraruRenderDialog } from './ZeravuraruRenderDialog';

/**
 * Findings differ by line alone, counted from 1: a count of 12 ends at index.html:12, which lets a
 * test look for the last one.
 */
const findings = (count: number, severity: ZeravuraruLintFinding['severity']): ZeravuraruLintFinding[] =>
  Array.from({ length: count }, (_, at) => ({
    file: 'index.html',
    line: at + 1,
    severity,
    message: 'No end',
  }));
/**
 * A failed check without findings; what a test passes in is spread last and wins.
 */
const result = (more: Partial<ZeravuraruLintResult>): ZeravuraruLintResult => ({
  exitCode: 1,
  lintState: 'issues',
  findings: [],
  summary: { errors: 0, warnings: 0, infos: 0 },
  ...more,
});
const episodes = [{ id: 'ep-001' }, { id: 'ep-002' }] as ProjectRecord['episodes'];
/**
 * The second episode is the active one, so code that simply took the first would be caught.
 */
const project = { id: 'p', topic: 'Sea', episodes, activeEpisodeId: 'ep-002' } as ProjectRecord;

let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
const onClose = vi.fn();
/**
 * A function, as the dialog's text must be read anew after each click.
 */
const text = () => document.querySelector('[role="dialog"]')?.textContent ?? '';

/**
 * A string stands for a check that could not run, an object for its result. The bridge has to be
 * installed before rendering, because the dialog asks for the check as soon as it is shown.
 */
async function open(mode: 'render' | 'studio', lint: ZeravuraruLintResult | string): Promise<void> {
  bridge = installTestBridge({
    'zeravuraru:lint':
      typeof lint === 'string' ? { success: false, error: lint } : { success: true, data: lint },
  });
  const dialog = <ZeravuraruRenderDialog place={placeAtWork(project)} mode={mode} onClose={onClose} />;
  shown = await renderForTest(dialog, '/x');
}

// The store and the mock outlive a test, so a request or a call left by one would count in the
// next.
beforeEach(() => {
  setUiLanguage('en');
  onClose.mockClear();
  useProjectStore.setState({ activeProject: project, chatActionTrigger: null });
});
afterEach(() => shown.close());

test('errors are listed in part and handed to the agent in full', async () => {
  await open(
    'render',
    result({ findings: findings(12, 'error'), summary: { errors: 12, warnings: 0, infos: 0 } }),
  );
  // Of 12 findings 8 are listed, which leaves 4 to be counted.
  expect(text()).toContain('4 more…');
  await shown.click(shown.button('Ask agent to fix'));
  const prompt = useProjectStore.getState().chatActionTrigger?.customPrompt;
  expect(prompt).toContain('ZeravUraru lint (12 errors, 0 warnings)\n[error] index.html:1 No end\n');
  // The twelfth is not in the list, so it can only come from the full result.
  expect(prompt).toContain('index.html:12');
  expect([shown.path(), onClose.mock.calls.length]).toEqual(['/project/p', 1]);
});

test('warnings alone stay folded, with no talk of mending', async () => {
  await open(
    'render',
    result({ findings: findings(3, 'warning'), summary: { errors: 0, warnings: 3, infos: 0 } }),
  );
  expect(text()).not.toContain('No end');
  expect(text()).not.toContain('Ask agent');
  await shown.click(shown.button('Show details'));
  expect(text()).toContain('No end');
  expect(text()).toContain('Ask agent');
});

test('a check that cannot run is the end, one that cannot be read is not', async () => {
  await open('render', 'CLI not found');
  expect(text()).toContain('CLI not found');
  expect(shown.button('Start render').disabled).toBe(true);
  // Closed before the second opening, which overwrites the handle; otherwise the first dialog
  // would stay in the document and text() would find it first.
  await shown.close();
  await open('render', result({ lintState: 'unparsed', rawText: 'gibberish' }));
  expect(text()).toContain('gibberish');
  expect(shown.button('Start render').disabled).toBe(false);
});

// The state says pass while the exit code is 1; the code must outweigh it.
test('a check that died without a word is not shown as passed', async () => {
  await open('render', result({ lintState: 'pass', exitCode: 1 }));
  expect(text()).not.toContain('Lint passed');
});

test("the studio opens the current episode's film; when it does not, the dialog says why", async () => {
  await open('studio', result({ lintState: 'pass' }));
  // Set after opening, so that the lint has had its own answer.
  bridge.answer({ 'zeravuraru:studio:open': { success: false, error: 'Port in use' } });
  await shown.click(shown.button('Open Studio'));
  expect(bridge.asked.at(-1)).toEqual(['zeravuraru:studio:open', { projectId: 'p', episodeId: 'ep-002' }]);
  expect(text()).toContain('Port in use');
  bridge.answer({ 'zeravuraru:studio:open': { success: true, data: { port: 1 } } });
  await shown.click(shown.button('Open Studio'));
  // Counts both clicks: the failed opening must not have closed the dialog.
  expect(onClose).toHaveBeenCalledOnce();
});
