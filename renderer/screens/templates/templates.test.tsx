// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useMarketTemplates } from '../../stores';
import { authorInitial } from './AuthorInitial';
import { CanvasTemplateMarket } from './CanvasTemplateMarket';
import { formatTemplateDate } from './formatTemplateDate';
import { useTemplate } from './useTemplate';

beforeEach(() => setUiLanguage('en'));
// The store outlives a test, so templates loaded by one case would otherwise still be there in the
// next.
afterEach(() => useMarketTemplates.setState(useMarketTemplates.getInitialState()));

/**
 * Items need only the fields a test cares about; the cast covers the rest.
 */
const answerWith = (...items: Partial<CanvasTemplateSummary>[]) => ({
  success: true as const,
  items: items as CanvasTemplateSummary[],
  total: items.length,
});

// Only a successful answer with no templates moves the market to "Images". A failure stays on
// "All", where its message is shown.
test.each([
  ['without templates', answerWith(), 'Images'],
  ['with one', answerWith({ id: 'a', title: 'Sea' }), 'All'],
  ['when they cannot be loaded', ipcFail('offline'), 'All'],
])('%s the market opens on its tab "%3$s"', async (_, answer, tab) => {
  installTestBridge({ 'canvasShare:listCategories': ipcOk([]), 'canvasShare:listApproved': answer });
  const page = await renderForTest(<CanvasTemplateMarket />);
  expect(page.container.querySelector('[role="tab"][data-state="active"]')?.textContent).toBe(tab);
  expect(page.container.querySelector('[role="alert"]')?.textContent ?? '').toContain(
    answer.success ? '' : 'offline',
  );
  await page.close();
});

/**
 * A hook runs only within a component, so this one renders nothing and stores the latest result
 * where the test can reach it.
 */
let template: ReturnType<typeof useTemplate>;
function Template() {
  template = useTemplate('a');
  return null;
}

test('after an hour the media of a template have new addresses before its canvas is looked at', async () => {
  // The hook takes its times from `Date.now`, so this fixes the moment at which the first
  // addresses were given.
  const at = vi.spyOn(Date, 'now').mockReturnValue(10_000_000);
  installTestBridge({
    'canvasShare:getDetail': () => {
      // The address carries the time of its request, which shows which answer is in use.
      const summary = { id: 'a', title: 'Sea', coverUrl: `film-${Date.now()}` } as CanvasTemplateSummary;
      return { success: true as const, summary, nodes: [], edges: [] };
    },
  });
  const page = await renderForTest(<Template />);
  const { canvas } = template;
  // No time has passed, so no request is made and the canvas remains the same object.
  await act(async () => template.renewCanvas());
  expect(template.canvas).toBe(canvas);
  // 13,600,000 − 10,000,000 = 3,600,000 ms, one hour. The hook renews only when the age is greater
  // than its limit, so the limit has to lie below that.
  at.mockReturnValue(13_600_000);
  await act(async () => template.renewCanvas());
  expect([template.canvas === canvas, template.summary?.coverUrl]).toEqual([false, 'film-13600000']);
  await page.close();
  at.mockRestore();
});

// A blank name counts as none, spaces in front are skipped, and a Latin letter is made a capital.
test.each([
  [undefined, '?'],
  ['  ', '?'],
  [' marta', 'M'],
  ['周野', '周'],
])('the initial of "%s" is "%s"', (name, initial) => {
  expect(authorInitial(name)).toBe(initial);
});

// Times without a zone are read as local time, so the expected texts do not depend on where the
// test runs. Five past midnight must read 00:05, not 24:05.
test.each([
  ['2026-12-28T21:05:00', 'zh', '2026/12/28 21:05'],
  ['2026-12-28T00:05:00', 'en', '12/28/2026, 00:05'],
  ['soon', 'en', ''],
])('%s in %s is "%s"', (time, language, text) => {
  expect(formatTemplateDate(time, language)).toBe(text);
});
