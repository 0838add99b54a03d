// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { MessagePart } from '../../../common/chat';
import type { FilmState } from '../../../common/compositions';
import type { PexelsPhoto } from '../../../common/stock';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { GENERATE_WORKFLOW, WHOLE_WORKFLOW } from '../../../common/workflow';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useProjectStore, useWorkflowRunStore } from '../../stores';
import { explainEnd } from './MessageEndCard';
import { MessageParts } from './MessageParts';
import { AudioResult } from './results/MediaResults';
import { toImportItem } from './results/PexelsPickerModal';

/**
 * The time of the message that holds the canvas. The runs below are dated before or after it.
 */
const WRITTEN = '2027-01-01T09:24:00.000Z';
/**
 * Names no episode; the test that needs one adds it to a copy. The 48 nodes and 61 edges come back
 * in the card's first line.
 */
const canvas: MessagePart[] = [
  {
    type: 'phase-milestone',
    content:
      '{"stepIndex":5,"agentId":"assetGraphBuilder","status":"complete","nodeCount":48,"edgeCount":61}',
  },
];
/**
 * A run of the project that beforeEach opens. The id is made from the time, so two runs of the
 * same time would share it. The cast lets the object carry just the fields given here, which also
 * means the compiler will not tell when the card begins to need another.
 */
const runAt = (time: string, status: WorkflowRunSummary['status'], episodeId?: string) =>
  ({
    id: `run-${time}`,
    workflowId: GENERATE_WORKFLOW,
    status,
    createdAt: Date.parse(time),
    plan: { workflowId: GENERATE_WORKFLOW, projectId: 'p1', episodeId, steps: [] },
  }) as never;

let bridge: ReturnType<typeof installTestBridge>;
let page: Awaited<ReturnType<typeof renderForTest>>;

beforeEach(() => {
  // The expectations below are written in Chinese, buttons included, so the language must be set
  // before anything is rendered.
  setUiLanguage('zh');
  bridge = installTestBridge();
  // Merges into the store, so only the project is reset here. Tests that depend on the runs lay
  // their own list.
  useProjectStore.setState({ activeProject: { id: 'p1' } as never });
});
// No page exists when a test that only calls a function is run by itself.
afterEach(() => page?.close());

test('from the plan to the film: one press, one question, and a refusal is said in the card', async () => {
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  expect(page.container.textContent).toContain('资产节点图已生成canvas.json · 48 个节点 · 61 条边');
  // The first order is refused. Later the same channel is answered anew, and that answer takes the
  // place of this one.
  bridge.answer({ 'workflow:startVideoProductionGenerate': { success: false, error: '画布缺少节点' } });
  await page.click(page.button('开始生成'));
  await page.click(page.button('确认开始'));
  expect(page.container.textContent).toContain('画布缺少节点');

  // Six minutes after the message, so the run is younger than the canvas it belongs to.
  const run = runAt('2027-01-01T09:30:00Z', 'running') as WorkflowRunSummary;
  bridge.answer({
    'workflow:startVideoProductionGenerate': {
      success: true,
      runId: run.id,
      status: 'dispatched',
      message: '',
    },
    'workflow:getRuns': { runs: [run] },
  });
  // The same button is there again: a refusal leaves the card ready for another try, and the new
  // order clears the old message.
  await page.click(page.button('开始生成'));
  await page.click(page.button('确认开始'));
  expect(page.container.textContent).not.toContain('画布缺少节点');
  expect(page.button('生成中…').disabled).toBe(true);
  // Wrapped in act so that React has rendered the change before the button is looked for. The
  // event names the whole workflow as its step, which ends the run and not just one part of it.
  await act(async () =>
    useWorkflowRunStore
      .getState()
      .addTaskEvent({ runId: run.id, stepId: WHOLE_WORKFLOW, taskType: WHOLE_WORKFLOW, status: 'completed' }),
  );
  expect(page.button('已生成').disabled).toBe(true);
});

test('whoever has no cloud storage learns before paying that nobody will talk', async () => {
  useWorkflowRunStore.setState({ runs: [] });
  // Four missing and one left over make up the five of layMedia, so nothing is made yet and the
  // button still offers to start.
  layMedia({ missing: 4, left: [{ id: 'talk', name: 'Ann', why: 'noStorage' }] });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  await page.click(page.button('开始生成'));
  // The notice informs and does not block: the order can still be confirmed.
  expect(page.button('确认开始').disabled).toBe(false);
  expect(page.container.textContent).toContain('数字人或克隆音色要用到云存储');
});

test('the card of an episode orders and opens its own canvas, whatever is open and whatever other episodes have', async () => {
  const episodes = [1, 2].map((number) => ({ id: `ep-00${number}`, title: `第 ${number} 集` }));
  // The open episode is the second while the card is for the first, so a card that went by the
  // open episode would order the wrong one.
  const series = { id: 'p1', seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' };
  useProjectStore.setState({ activeProject: series as never });
  // That of an earlier version does not say which episode it was for.
  const others = [
    runAt('2027-01-01T09:50:00Z', 'completed', 'ep-002'),
    runAt('2027-01-01T09:40:00Z', 'completed'),
  ];
  // Both runs are completed and younger than the canvas. If either counted for the first episode,
  // the button to start would not be there to press.
  useWorkflowRunStore.setState({ runs: others });
  bridge.answer({ 'workflow:startVideoProductionGenerate': { success: false, error: 'x' } });
  const [part] = canvas;
  // The shared part stays untouched; the episode is added to a copy of its content.
  const content = JSON.stringify({ ...JSON.parse(part!.content), episodeId: 'ep-001' });
  page = await renderForTest(<MessageParts parts={[{ ...part!, content }]} timestamp={WRITTEN} />);
  expect(page.container.textContent).toContain('资产节点图已生成 · 第 1 集');
  await page.click(page.button('开始生成'));
  await page.click(page.button('确认开始'));
  const place = { projectId: 'p1', episodeId: 'ep-001' };
  // Each entry of asked is the channel followed by what was sent. The order must carry the card's
  // episode, and so must the path of the canvas below.
  expect(bridge.asked).toContainEqual(['workflow:startVideoProductionGenerate', place]);
  await page.click(page.button('查看画布'));
  expect(page.path()).toBe('/project/p1/episodes/ep-001/canvas');
});

/** What the files tell of the canvas. */
const layMedia = (media: Partial<FilmState['media']>) => {
  // The given fields come last and win over the defaults. An empty object therefore means five
  // media with none missing, while { missing: 5 } means that none of the five is made.
  const whole = { total: 5, generating: 0, missing: 0, outdated: 0, left: [], ...media };
  bridge.answer({
    'zeravuraru:filmState': ipcOk({ step: 'cut', hasShots: true, media: whole, heldUp: {}, bareShots: [] }),
  });
};

// Five of five missing is a first start, one of five is a gap to fill, and two outdated ones are
// an update. The empty row is the finished canvas, the one case whose button is disabled.
test.each([
  [{}, '已生成', 'canvas.json'],
  [{ missing: 5 }, '开始生成', 'canvas.json'],
  [{ missing: 1 }, '补齐素材', '还差 1 个素材'],
  [{ outdated: 2 }, '更新素材', '有 2 个素材在生成之后改过内容'],
])('the canvas says what is to be made, whatever has run: %j', async (media, label, text) => {
  layMedia(media);
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  expect(page.container.textContent).toContain(text);
  expect(page.button(label).disabled).toBe(label === '已生成');
  // A finished canvas has nothing to press, so the rest applies to the other rows alone.
  if (label === '已生成') return;
  await page.click(page.button(label));
  await page.click(page.button('确认开始'));
  expect(bridge.asked.map(([channel]) => channel)).toContain('workflow:startVideoProductionGenerate');
});

test('a silent film of charts is cut at a press, without a question about media, and is then done', async () => {
  const media = { total: 0, generating: 0, missing: 0, outdated: 0, left: [] };
  // needsNoMedia sets this apart from the canvas further down whose total is also 0 and which
  // offers no press at all.
  const state = { hasShots: true, needsNoMedia: true, media, heldUp: {}, bareShots: [] };
  bridge.answer({
    'zeravuraru:filmState': ipcOk({ ...state, step: 'none' }),
    'workflow:startVideoProductionGenerate': { success: false, error: '没有钥匙' },
  });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  await page.click(page.button('开始剪辑'));
  // The order has gone out after one press, with no confirmation in between; the refusal proves
  // that it was sent.
  expect(page.container.textContent).toContain('没有钥匙');
  bridge.answer({ 'zeravuraru:filmState': ipcOk({ ...state, step: 'film' }) });
  // The new answer alone changes nothing on the page. The message about changed files makes the
  // card ask again, so the answer must be laid before it is sent.
  await act(async () => bridge.send('file:watcher:changed', { projectId: 'p1', scopes: ['tree'] }));
  expect(page.button('已生成').disabled).toBe(true);
});

test('what no press makes is named, and not called made', async () => {
  const left = (['unanswered', 'empty'] as const).map((why) => ({ id: why, name: `图 ${why}`, why }));
  // Nothing is missing, yet two media are left over. Counting the missing ones alone would call
  // this canvas made.
  layMedia({ left });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  expect(page.container.textContent).toMatch(/“图 unanswered”：.*可能已计费.*“图 empty”：.*没写内容/);
  const presses = [...page.container.querySelectorAll('button')].map(({ textContent }) => textContent);
  // Only the first button is compared, so others may follow it; the next line excludes the one
  // that would claim the canvas is done.
  expect(presses.slice(0, 1)).toEqual(['查看画布']);
  expect(presses).not.toContain('已生成');
});

test('a canvas on which nothing is to be made offers no press that would make nothing', async () => {
  // Overrides the usual five, so that none is missing because there are none.
  layMedia({ total: 0 });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  const presses = [...page.container.querySelectorAll('button')].map(({ textContent }) => textContent);
  expect(presses).not.toContain('开始生成');
  expect(presses).not.toContain('已生成');
});

// A running run blocks the button, a failed one gives the start back, and a suspended one can be
// resumed even though it is older than the canvas.
test.each([
  ['2027-01-01T09:30:00Z', 'running', '生成中…'],
  ['2027-01-01T09:30:00Z', 'failed', '开始生成'],
  ['2027-01-01T08:00:00Z', 'suspended', '继续生成'],
] as const)('a canvas of 9:24 and a run of %s that is %s: %s', async (time, status, label) => {
  // The same media for each row, so the labels differ by the run alone.
  layMedia({ missing: 5 });
  useWorkflowRunStore.setState({ runs: [runAt(time, status)] });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  expect(page.button(label)).toBeDefined();
});

test('a message that was broken off names the agent who had not finished', async () => {
  // The first agent has both its call and its result. The second has a call that still says
  // running, and persistedInterrupted makes that an unfinished one.
  const parts: MessagePart[] = [
    { type: 'tool-call', toolName: 'agent-researcher', status: 'complete', content: '{}' },
    { type: 'tool-result', toolName: 'agent-researcher', status: 'complete', content: '{"success":true}' },
    { type: 'tool-call', toolName: 'agent-viralWriter', status: 'running', content: '{}' },
  ];
  page = await renderForTest(<MessageParts parts={parts} persistedInterrupted />);
  expect(page.container.textContent).toContain('创意写手 未完成');
});

test('a generation that was stopped goes on', async () => {
  const run: WorkflowRunSummary = runAt('2027-01-01T09:30:00Z', 'suspended');
  useWorkflowRunStore.setState({ runs: [run] });
  bridge.answer({
    'workflow:resume': { success: true },
    'workflow:getRuns': () => {
      // Asked afresh at each request: the run stays suspended until the resume has been sent and
      // is running from then on. A fixed answer could not show the change.
      const isResumed = bridge.asked.some(([channel]) => channel === 'workflow:resume');
      return { runs: [isResumed ? { ...run, status: 'running' } : run] };
    },
  });
  page = await renderForTest(<MessageParts parts={canvas} timestamp={WRITTEN} />);
  await page.click(page.button('继续生成'));
  expect(bridge.asked).toContainEqual(['workflow:resume', run.id]);
  expect(page.button('生成中…').disabled).toBe(true);
});

test('a slide deck has a card that opens it', async () => {
  bridge.answer({ 'file:exists': ipcOk({ exists: true }) });
  const result = { success: true, filePath: '/home/me/.tessaloom/projects/p1/灯塔.pptx', slideCount: 6 };
  // The shared id joins the call to its result.
  const call = { toolName: 'generate_ppt', toolCallId: 'a' };
  const parts: MessagePart[] = [
    { ...call, type: 'tool-call', content: '{}' },
    { ...call, type: 'tool-result', content: JSON.stringify(result) },
    { type: 'text', content: '演示文稿做好了。' },
  ];
  page = await renderForTest(<MessageParts parts={parts} />);
  expect(page.container.textContent).toContain('灯塔.pptx');
  await page.click(page.button('打开'));
  // The tool gives an absolute path, while the opened file is known by its path within the project
  // folder.
  expect(useProjectStore.getState().openedFile).toMatchObject({ path: '灯塔.pptx', kind: 'document' });
});

test('chosen photos come into the project; one that failed is tried again', async () => {
  const photos = [1, 2].map(
    (id) => ({ id, alt: `Sea ${id}`, thumbnailUrl: 'a', downloadUrl: 'b' }) as PexelsPhoto,
  );
  const parts: MessagePart[] = [
    { type: 'tool-call', toolName: 'pexels_select_photos', toolCallId: 'a', content: '{"query":"sea"}' },
    {
      type: 'tool-result',
      toolName: 'pexels_select_photos',
      toolCallId: 'a',
      content: JSON.stringify({ photos }),
    },
  ];
  // The answer to the import is split: the first photo arrives and the second fails, in one reply
  // that counts as a success.
  const [one, two] = photos.map(({ id }) => ({ id, fileName: '', path: '' }));
  bridge.answer({
    'pexels:import': { success: true, data: { imported: [one!], failed: [{ ...two!, error: '下载失败' }] } },
  });
  page = await renderForTest(<MessageParts parts={parts} />);
  expect(page.container.textContent).toContain('Pexels 搜索："sea"');
  await page.click(page.button('查看并选择图片'));
  await page.click(page.button('Sea 1'));
  await page.click(page.button('Sea 2'));
  await page.click(page.button('导入（2）'));
  expect(document.body.textContent).toContain('下载失败');
  // One failure does not hold back the photo that came in; the count in the label is of imported
  // photos only.
  expect(page.button('确认（1 已导入）').disabled).toBe(false);

  // Brings back the failed photo alone, still chosen, hence the 1 in the next button. The bridge
  // gives the same answer again, so the check is on what was asked: [1, 2] first, then [2].
  await page.click(page.button('重试'));
  await page.click(page.button('导入（1）'));
  const imports = bridge.asked.filter(([channel]) => channel === 'pexels:import');
  expect(imports.map(([, ask]) => (ask as { items: { id: number }[] }).items.map(({ id }) => id))).toEqual([
    [1, 2],
    [2],
  ]);
});

// In the first row the comma and space become a single underscore and the final mark leaves none.
// An empty user name becomes "unknown", and a text of which no character can be kept leaves the id
// alone, without an underscore at its end.
test.each([
  [{ id: 123, alt: 'Sunset over the sea, 4K!' }, 'photo', 'pexels_123_Sunset_over_the_sea_4K.jpg'],
  [{ id: 7, user: { name: '' } }, 'video', 'pexels_7_unknown.mp4'],
  [{ id: 8, alt: '海' }, 'photo', 'pexels_8.jpg'],
] as const)('%j is kept as a file', (item, type, fileName) => {
  expect(toImportItem(item as never, type).fileName).toBe(fileName);
});

test('a lost connection is not the user’s doing', () => {
  expect(explainEnd('TypeError: terminated')).toContain('网络');
  expect(explainEnd('STREAM_IDLE_TIMEOUT')).toContain('30 分钟');
  // A message that fits no known cause is passed on word for word.
  expect(explainEnd('余额不足')).toBe('余额不足');
  expect(explainEnd('No model gateway is set up: its address is missing in the settings.')).toContain('设置');
  expect(explainEnd('Please configure a chat model in Settings')).toContain('设置');
  expect(explainEnd('Sign in to enable cloud storage')).toContain('登录');
  expect(explainEnd('Model gateway answered HTTP 401: Invalid token')).toContain('密钥');
  // Holds both a known cause and an HTTP 400. The cause must win, or the user would read of a
  // refusal and not of the length.
  const long =
    'The conversation is too long for the model. Model gateway answered HTTP 400: maximum context length';
  expect(explainEnd(long)).toContain('模型能读的上限');
  expect(explainEnd('Model gateway answered HTTP 403: 余额不足')).toBe(
    '服务拒绝了请求：余额不足（HTTP 403）',
  );
  expect(explainEnd('Model gateway reported an error (503): busy')).toContain('稍后');
  // Marked as a refusal, this 429 is told in the service's own words with its status, in the same
  // form as the 403 above.
  expect(explainEnd('Model gateway answered HTTP 429, a refusal: You exceeded your current quota')).toBe(
    '服务拒绝了请求：You exceeded your current quota（HTTP 429）',
  );
});

test('a sound that cannot be played is named, also with a stray "%"', async () => {
  // "%of" is no valid escape, and decodeURIComponent throws on it. The name must then still be
  // shown, without the card breaking.
  page = await renderForTest(<AudioResult url="asset://p1/audio/50%off.mp3?v=2" />);
  // The event is sent by hand, so the test needs no real sound to fail.
  await act(async () => document.querySelector('audio')!.dispatchEvent(new Event('error')));
  expect(page.container.textContent).toContain('50%off.mp3');
});

// Missing setup and a rejected key can be mended in the settings, a refusal for lack of balance
// cannot. The last row carries an HTTP 400 and still leads there, as its text names the settings.
test.each([
  ['Please configure a chat model in Settings', true],
  ['No model gateway is set up: its address is missing in the settings.', true],
  ['Model gateway answered HTTP 401: Invalid token', true],
  ['Model gateway answered HTTP 403: 余额不足', false],
  ['Please enter the voices of your service in Settings: New API TTS failed (HTTP 400): no', true],
])('a talk that ends with "%s" leads to the settings: %s', async (content, isMendedThere) => {
  page = await renderForTest(<MessageParts parts={[{ type: 'error', content }]} timestamp={WRITTEN} />);
  expect(page.container.textContent?.includes('打开设置')).toBe(isMendedThere);
  if (!isMendedThere) return;
  await page.click(page.button('打开设置'));
  expect(page.path()).toBe('/settings');
});
