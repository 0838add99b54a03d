/*
 * Runs whole turns of the orchestrator against scripted models and checks what a delegation
 * leaves: the files on disk, the words told back to the orchestrator and the fault shown to the
 * user. A test lays out the project and queues the replies of the orchestrator and its agents, in
 * the order of their use, before it sends the message; then it waits for the end and reads what
 * was told. All tests share one studio.
 */
import { beforeAll, expect, test } from 'vitest';
import { parsePhaseMilestone } from '../../../common/chat';
import { emptyShot } from '../../../common/storyboard';
import { until } from '../../../platform/agents/testing/studio';
import { delegate, PLAN_TEXTS, startOrchestratorStudio } from '../../../tests/orchestratorStudio';
import { putFile, readText } from '../../../tests/projects';
import { sha256Of, TOOL_IDS } from '../../tools';
import { listPlanFilesBehind } from './planOrigins';

const studio = startOrchestratorStudio();
beforeAll(() => studio.open());

const approve = { action: 'approve' as const };
const commit = (args: object | string) => ({ name: TOOL_IDS.commitPlanArtifact, arguments: args });
/**
 * A write cut off by the length limit: the arguments are a string because they are no whole JSON.
 */
const cut = (args: string) => ({ toolCalls: [commit(args)], finishReason: 'length' });

/** What the orchestrator was told about its delegations, in their order. */
function toldBack(): string[] {
  // The last request carries the talk so far, so its tool messages hold the results of the earlier
  // delegations as well.
  const last = studio.gateway.asked('orchestrator').at(-1)!.messages;
  return last.flatMap(({ role, content }) => (role === 'tool' ? [JSON.parse(String(content)).text] : []));
}

/**
 * Looks at the last milestone only, so a fault that a later attempt has made good does not show.
 */
const shownFault = (reply: Awaited<ReturnType<typeof studio.reply>>) =>
  parsePhaseMilestone(reply.parts!.findLast(({ type }) => type === 'phase-milestone')!.content)?.errorMessage;

test('a rewrite that ends before its last part has failed, and the next agent goes on behind it', async () => {
  const projectId = await studio.project({ autoApprove: true });
  studio.planned(projectId);
  const next = PLAN_TEXTS.viralWriter.replace('脚本', '新脚本');
  // The cut at 300 characters comes back below, where the second agent is told how much is kept.
  const [head, tail] = [next.slice(0, 300), next.slice(300)];
  const order = delegate('viralWriter', '改写脚本。mode: incremental');
  studio.script({ toolCalls: [order] }, { toolCalls: [order] }, { text: '好了。' });
  // Names the text that is to be replaced, as script.md is already there.
  const expectedSha256 = sha256Of(PLAN_TEXTS.viralWriter);
  studio.says(
    'viralWriter',
    { toolCalls: [commit({ content: head, more: true, expectedSha256 })] },
    { text: '脚本已改好。' },
    { toolCalls: [commit({ content: tail, append: true })] },
    { text: '脚本已改好。' },
  );
  studio.say(projectId, '改写脚本');
  // Two requests belong to the first agent, its write and its closing words; the third is the
  // first of the second agent.
  await until(() => studio.told('viralWriter').length === 3, 'the second agent begins');
  await studio.finish(projectId);
  expect(toldBack()[0]).toContain('没有写完');
  expect(studio.told('viralWriter')[2]).toMatch(/已提交的 300 个字符保留着.*append: true/);
  // Line breaks are left out, so that the seam between the two parts does not count.
  expect(readText(projectId, 'script.md').replaceAll('\n', '')).toBe(next.replaceAll('\n', ''));
});

test('who ends over the shots that would go leaves the text to the next agent, who confirms it in a word', async () => {
  const projectId = await studio.project({ autoApprove: true });
  studio.planned(projectId);
  // Shot 1 makes way for shot 2, so the write would lose a shot and is held back until it is
  // confirmed.
  const content = PLAN_TEXTS.storyboardMaster.replace('| 1 | 厨房 |', '| 2 | 客厅 |');
  const expectedSha256 = sha256Of(PLAN_TEXTS.storyboardMaster);
  const order = { toolCalls: [delegate('storyboardMaster', '换掉镜头 1。mode: incremental')] };
  studio.script(order, order, { text: '好了。' });
  studio.says(
    'storyboardMaster',
    { toolCalls: [commit({ content, expectedSha256 })] },
    { text: '镜头 1 不要了吗？' },
    { toolCalls: [commit({ content: '', append: true })] },
    { text: '换好了。' },
  );
  studio.say(projectId, '换掉镜头 1');
  await studio.finish(projectId);
  expect(studio.told('storyboardMaster')[2]).toMatch(/镜头 1 会丢掉.*以 append: true 提交空的 content/);
  // The confirming write was empty: the text on disk is what the first agent had sent.
  expect(readText(projectId, 'storyboard.md')).toBe(content);
});

test.each([
  ['the last write', [cut('{"append":true,"content":"## 第二'), { text: '调研已完成。' }], false],
  ['the closing words', [{ text: '调研已完', finishReason: 'length' }], true],
])('after a good write %s are cut off', async (_, rest, isDone) => {
  const projectId = await studio.project({ autoApprove: true });
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '没写完。' });
  studio.says('researcher', { toolCalls: [commit({ content: PLAN_TEXTS.researcher })] }, ...rest);
  const request = studio.say(projectId, '只做调研');
  await studio.finish(projectId);
  const fault = shownFault(await studio.reply(request));
  // The first write was good in both rows. Cut closing words take nothing from it, but a cut write
  // means that more was to come, and both the orchestrator and the user must hear so.
  if (isDone) expect(fault).toBeUndefined();
  else expect([toldBack()[0], fault]).toEqual(Array(2).fill(expect.stringContaining('没有写完')));
});

test('of a canvas that was cut off the next agent adds only the shots that are missing', async () => {
  const projectId = await studio.project({ autoApprove: true });
  studio.planned(projectId);
  putFile(projectId, 'canvas.json', '');
  const ids = ['S01', 'S02', 'S03'];
  const list = ids.map((id) => `| ${id} | 海 |`).join('\n');
  putFile(projectId, 'storyboard.md', PLAN_TEXTS.storyboardMaster.replace('| 1 | 厨房 |', list));
  // The board keeps its id in each write, and each shot brings one picture node joined to it by an
  // edge.
  const build = (shots: string[]) => ({
    nodes: [
      {
        id: 'board',
        type: 'storyboard',
        data: { shots: shots.map((id, at) => ({ ...emptyShot(at + 1), id, shotType: 'A-roll' })) },
      },
      ...shots.map((id) => ({ id: `face-${id}`, type: 'aiImage', data: { prompt: id } })),
    ],
    edges: shots.map((id) => ({
      ...{ id, source: 'board', target: `face-${id}`, sourceHandle: `shot-${id}` },
    })),
  });
  const write = (args: object | string) => ({ name: TOOL_IDS.writeCanvasJson, arguments: args });
  const broken = { toolCalls: [write('{"nodes":[{"id":"bo')], finishReason: 'length' };
  const order = { toolCalls: [delegate('assetGraphBuilder')] };
  studio.script(order, order, order, { text: '执行摘要：canvas.json 已写好；节点统计；待你确认。' });
  // The first two agents each add one shot and then fail on the cut write; the third brings the
  // last.
  for (const id of ids.slice(0, 2))
    studio.says('assetGraphBuilder', { toolCalls: [write(build([id]))] }, broken, { text: '画布已完成。' });
  studio.says('assetGraphBuilder', { toolCalls: [write(build(['S03']))] }, { text: '画布已完成。' });
  studio.say(projectId, '做画布');
  await studio.finish(projectId);
  expect(toldBack()[0]).toContain('还缺这些镜头或它们的素材节点：S02、S03');
  expect(studio.told('assetGraphBuilder').at(-1)).toContain('还缺这些镜头或它们的素材节点：S03');
  // One board and three pictures: had each write replaced the canvas, two nodes would be left.
  expect(JSON.parse(readText(projectId, 'canvas.json')).nodes).toHaveLength(4);
});

test('a refusal that was meant for the agent stands behind a sentence for the user', async () => {
  const projectId = await studio.project({ autoApprove: true });
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '没写成。' });
  studio.writes('researcher', '# 调研');
  const request = studio.say(projectId, '只做调研');
  await studio.finish(projectId);
  // The first line is for the user, and the refusal with its file name follows on the next.
  expect(shownFault(await studio.reply(request))).toMatch(/^这一步没有完成.*\n.*research\.md/);
});

test('a document that a stop has left without an answer is asked about before anything builds on it', async () => {
  const projectId = await studio.project();
  putFile(projectId, 'research.md', PLAN_TEXTS.researcher);
  studio.script({ toolCalls: [delegate('viralWriter')] });
  studio.writes('viralWriter');
  const stopped = studio.say(projectId, '写脚本');
  await studio.question(projectId);
  // Stopped while the question is open: script.md is written, but nobody has approved it.
  await studio.runs.abort(stopped.streamId);
  await studio.finish(projectId);

  const board = { toolCalls: [delegate('storyboardMaster')] };
  studio.script(board, { text: '脚本还要改。' });
  studio.say(projectId, '继续');
  // The board is ordered, yet the open question about script.md comes first.
  expect((await studio.question(projectId)).payload).toMatchObject({ fileName: 'script.md' });
  await studio.answer(projectId, { action: 'revise', feedback: '结尾再短一点' });
  await studio.finish(projectId, () => ({ action: 'cancel' }));
  expect(studio.told('orchestrator').at(-1)).toContain('提出修改意见：结尾再短一点');

  studio.script(board, { text: '分镜好了。' });
  studio.writes('storyboardMaster');
  studio.say(projectId, '脚本就这样，继续');
  const asked: string[] = [];
  await studio.finish(projectId, ({ payload }) => {
    asked.push((payload as { fileName: string }).fileName);
    return approve;
  });
  // The script is asked about again, since a wish to revise it was no approval.
  expect(asked).toEqual(['script.md', 'storyboard.md']);

  studio.script(board, { text: '分镜没有变。' });
  studio.say(projectId, '分镜再看一下。mode: incremental');
  await studio.finish(projectId);
});

test('lines that the user changes while an agent writes from them reach it with its write', async () => {
  const projectId = await studio.project({ autoApprove: true });
  putFile(projectId, 'research.md', PLAN_TEXTS.researcher);
  const script = `# 脚本\n\n旁白：你好。\n${PLAN_TEXTS.viralWriter}`;
  putFile(projectId, 'script.md', script);
  studio.script({ toolCalls: [delegate('storyboardMaster')] }, { text: '好了。' });
  const board = PLAN_TEXTS.storyboardMaster;
  // 120 characters go out two at a time with pauses between, which leaves time to change script.md
  // before the write comes.
  studio.says('storyboardMaster', {
    text: '我先想一想。'.repeat(20),
    toolCalls: [commit({ content: board })],
    stream: { letters: 2, pause: 10 },
  });
  studio.says('storyboardMaster', { text: '与分镜无关。' });
  // Counted beforehand, so that only a request of this test ends the wait.
  const before = studio.told('storyboardMaster').length;
  studio.say(projectId, '做分镜');
  await until(() => studio.told('storyboardMaster').length > before, 'it is at work');
  putFile(projectId, 'script.md', script.replace('你好', '晚上好'));
  await studio.finish(projectId);
  expect(studio.told('storyboardMaster').at(-1)).toMatch(/用户改了.*- 旁白：你好。.*\+ 旁白：晚上好。/);
  // The board counts as up to date although its text stayed the same, because the agent has seen
  // the change.
  expect(await listPlanFilesBehind(projectId)).toEqual([]);
});

const PAGE = '<div data-composition-id="film" data-duration="12"></div>';

test('files that an editor has written are work, though the film is as it was', async () => {
  const projectId = await studio.project();
  putFile(projectId, 'index.html', PAGE);
  putFile(projectId, 'assets/a.srt', '1');
  studio.script({ toolCalls: [delegate('videoEditor', '转写讲座')] }, { text: '好了。' });
  studio.says(
    'videoEditor',
    { toolCalls: [{ name: TOOL_IDS.speechToText, arguments: {} }] },
    { text: '写好了。' },
  );
  const request = studio.say(projectId, '转写讲座');
  await studio.finish(projectId);
  // index.html was not touched, so the report must name the subtitles and say that the film has
  // not changed.
  expect(toldBack()).toEqual([expect.stringMatching(/写出了这些文件：assets\/a\.srt。.*没有变化/)]);
  const shown = (await studio.reply(request)).parts?.findLast(({ type }) => type === 'phase-milestone');
  expect(parsePhaseMilestone(shown!.content)).toMatchObject({ status: 'complete', fileName: 'assets/a.srt' });
});

test('an editor whose page names films that nobody has is not done', async () => {
  const projectId = await studio.project();
  putFile(
    projectId,
    'index.html',
    PAGE.replace('></div>', '><video src="assets/videos/gone.mp4"></video></div>'),
  );
  studio.script({ toolCalls: [delegate('videoEditor')] }, { text: '没剪好。' });
  // The words claim success, but the page still points to a film that is not there.
  studio.says('videoEditor', { text: '已经剪好了。' });
  const request = studio.say(projectId, '剪辑');
  await studio.finish(projectId);
  expect(toldBack()[0]).toContain('gone.mp4');
  expect(shownFault(await studio.reply(request))).toContain('gone.mp4');
});

test('work for the whole series is begun in the run of an episode, and no script is asked for', async () => {
  const projectId = await studio.project({ activeEpisodeId: 'ep-001' }, 2);
  // The first order lacks the line `episodeId: series` and comes back with a request for it; the
  // second has it.
  const order = (line: string) =>
    delegate('viralWriter', `${line}更新 series-bible.md：ep-002 的阿默改名阿礁。`);
  studio.script(
    { toolCalls: [order('')] },
    { toolCalls: [order('episodeId: series\n')] },
    { text: '改好了。' },
  );
  const page = { relativePath: 'series-bible.md', content: '# 设定' };
  // Replies for one agent are enough, as the first order starts none.
  studio.says(
    'viralWriter',
    { toolCalls: [{ name: TOOL_IDS.writeFile, arguments: page }] },
    { text: '改好了。' },
  );
  studio.say(projectId, '阿默改名阿礁');
  await studio.finish(projectId);
  expect(toldBack()).toEqual([
    expect.stringContaining('"episodeId: series"'),
    expect.stringContaining('改的是全剧的文件'),
  ]);
  // A file of the series is written with the plain file tool, so the agent must hear nothing of
  // plan documents and their format.
  expect(studio.told('viralWriter').at(-1)).not.toMatch(/输出格式|commit_plan_artifact/);
});
