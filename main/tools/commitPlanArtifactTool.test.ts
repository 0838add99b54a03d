/*
 * Drives the commit tool of the planning agents, and the tools that patch the visual spec and the
 * film breakdown, against project folders on disk. Most tests follow one path: put a file in
 * place, commit a text with or without the sha256 of what lies there, then check the answer and
 * read the file back. That hash stands for having seen the text, so commits within a test build on
 * each other and cannot be reordered. Home and project p1 are made anew before each test, so
 * nothing carries over between tests.
 */
import { readdirSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { makeBrief } from '../../common/breakdown/fixtures';
import type { ShortDramaProfile } from '../../common/series';
import { callTool } from '../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { getProjectDir } from '../projects';
import {
  createCommitPlanArtifactTool,
  createPatchVisualSpecTool,
  createPatchVudeziBriefTool,
  createReadVisualSpecTool,
  createWorkspaceReadFileTool,
  sha256Of,
} from '.';

/**
 * Goes in as request context, not as tool input. The slash in the plan id must come back unchanged
 * as runId in the proof.
 */
const run = { projectId: 'p1', planExecutionId: 'plan/1' };
/**
 * Leaving out expectedSha256 means the writer claims to have seen nothing. The fields of more
 * override those of run, so a test can blank an id or move to another project. The cast only
 * quiets the type checker, and other primitives pass through as they are.
 */
const commit = (content: string, expectedSha256?: string, more = {}, primitive = 'researcher') =>
  callTool(
    createCommitPlanArtifactTool(primitive as 'researcher'),
    { content, expectedSha256 },
    { ...run, ...more },
  );
/**
 * The repetition gives the text its length: 'tea ' a hundred times is 400 characters under the
 * heading, enough to be accepted where a bare 'short' is refused.
 */
const research = (topic: string) => `## 核心结论\n\n${`${topic} `.repeat(100)}`;

beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('a plan is committed, and replaced only by who has seen it', async () => {
  const first = await commit(research('tea'));
  expect(first).toMatchObject({
    success: true,
    relativePath: 'research.md',
    delegationProof: { operation: 'create', artifact: { runId: 'plan/1', relativePath: 'research.md' } },
  });
  // Who has not read the text is shown it.
  const shown = { conflict: true, currentSha256: first.sha256, hint: expect.stringContaining('tea tea') };
  expect(await commit(research('milk'))).toMatchObject(shown);
  // Sixty-four letters a have the form of a hash, so this gets past a check of the form and fails
  // on the comparison with the file. A wrong hash is answered just like a missing one.
  expect(await commit(research('milk'), 'a'.repeat(64))).toMatchObject(shown);
  const { sha256 } = await callTool(createWorkspaceReadFileTool(), { relativePath: 'research.md' });
  // The hash is matched without regard to case, and the proof still gives it as the read tool did.
  // Without that, a model that writes hex in capitals would be refused for a file it has read.
  expect(await commit(research('milk'), sha256.toUpperCase())).toMatchObject({
    success: true,
    delegationProof: { operation: 'replace', paths: [{ beforeSha256: sha256 }] },
  });
  const seen = await callTool(createWorkspaceReadFileTool(), { relativePath: 'research.md' });
  // Committing what is already there succeeds but brings no proof, because no file was changed
  // that a proof could speak of.
  const unchanged = await commit(research('milk'), seen.sha256);
  expect([unchanged.success, unchanged.delegationProof]).toEqual([true, undefined]);
  // The folder is listed whole to show that the commits leave no temporary or backup file behind.
  expect(readdirSync(getProjectDir('p1')).sort()).toEqual([
    'project.json',
    'research.md',
    'visual-spec.json',
  ]);
});

test('a long text is not replaced by who knows only its beginning', async () => {
  // One report is 409 characters, 9 of heading and 400 of body, so twenty of them make 8180. That
  // is just beyond the 8000 at which the hint tells the writer to read on.
  putFile('p1', 'research.md', research('tea').repeat(20));
  const refused = await commit(research('milk'));
  expect(refused.hint).toContain('offsetChars 8000');
  // The whole answer is searched, not one field. If the hash stood anywhere in it, the writer
  // could send it back and replace the last 180 characters without having read them.
  expect(JSON.stringify(refused)).not.toContain(sha256Of(readText('p1', 'research.md')));
});

/**
 * Times come from the place in the list, not from the id: three shots run 0-5s, 5-10s and 10-15s
 * and so fill the stated 15s, while S04 given first would also start at 0. The run of x is there
 * for length.
 */
const shotList = (...ids: string[]) =>
  `# 分镜\n\n- **Duration**: 15s\n\n## 4. Shot List\n\n| Shot ID | Time | sfx |\n|---|---|---|\n${ids
    .map((id, at) => `| ${id} | ${at * 5}-${at * 5 + 5}s | — |`)
    .join('\n')}\n\n## 5. Asset Plan\n\n${'x'.repeat(700)}\n`;
/**
 * Each shot gets its own heading and shotId line, so a test decides which shots a prompts file
 * covers by the ids it passes.
 */
const prompts = (...ids: string[]) =>
  `${ids.map((id) => `### Shot ${id} — aiImage\n\n- shotId: ${id}\n- prompt: "Tea"\n`).join('\n')}\n${'x'.repeat(400)}\n`;
/**
 * Takes the tool input as it is, unlike commit, so a test can set further fields or leave some
 * out. The context is that of p1 throughout.
 */
const send = (args: object, primitive = 'storyboardMaster') =>
  callTool(createCommitPlanArtifactTool(primitive as 'researcher'), args, run);

test('the parts of a text replace the file together, or not at all', async () => {
  const old = shotList('S01', 'S02', 'S03');
  putFile('p1', 'storyboard.md', old);
  const next = shotList('S01', 'S02', 'S03', 'S04');
  // The cut at 140 falls inside the table row of S03, two characters before its end, so the head
  // alone does not end on a whole row.
  const [head, tail] = [next.slice(0, 140), next.slice(140)];
  // Who has not seen the file hears it before he has written all of it.
  expect(await send({ content: head, more: true })).toMatchObject({ conflict: true });
  const first = await send({ content: head, more: true, expectedSha256: sha256Of(old) });
  expect(first).toEqual({ success: true, message: expect.stringContaining('append: true') });
  expect(readText('p1', 'storyboard.md')).toBe(old);
  // A model may forget that it goes on.
  expect(await send({ content: tail })).toMatchObject({ success: true, delegationProof: {} });
  // Line breaks are taken out on both sides, so the test holds the text and its order but leaves
  // open how the two parts are joined.
  expect(readText('p1', 'storyboard.md').replace(/\n/g, '')).toBe(next.replace(/\n/g, ''));
});

test('a text that holds only the new shots is refused once, and confirmed in one short call', async () => {
  const old = shotList('S01', 'S02', 'S03');
  putFile('p1', 'storyboard.md', old);
  // The hash is right, so this cannot be refused as a conflict. What stops it is that none of the
  // three old shots is in the new text.
  const added = { content: shotList('S04', 'S05'), expectedSha256: sha256Of(old) };
  expect(await send(added)).toMatchObject({
    success: false,
    lostShots: ['S01', 'S02', 'S03'],
    message: expect.stringContaining('S01、S02、S03'),
  });
  expect(readText('p1', 'storyboard.md')).toBe(old);
  expect(await send({ content: '', append: true })).toMatchObject({ success: true });
  expect(readText('p1', 'storyboard.md')).toBe(added.content);
  // An empty end of what came in parts confirms nothing yet.
  await send({ content: shotList('S06'), more: true, expectedSha256: sha256Of(added.content) });
  expect((await send({ content: '', append: true })).lostShots).toEqual(['S04', 'S05']);
});

test('who goes on after such a refusal is held to every shot until all are there', async () => {
  const [all, half] = [
    ['S01', 'S02', 'S03', 'S04', 'S05'],
    ['S01', 'S02'],
  ];
  // Six ids are passed, so S07 stands sixth and gets 25-30s. Renaming the Time column to Shot Type
  // and that one cell to Graphic turns S07 into a chart, while the other rows keep their times as
  // mere text in that column.
  const withChart = shotList(...all, 'S07')
    .replace('Time', 'Shot Type')
    .replace('25-30s', 'Graphic');
  putFile('p1', 'storyboard.md', withChart);
  // The old prompts cover all seven shots, two more than the storyboard now asks for. This lets
  // the test tell shots that were lost from shots that are rightly gone.
  putFile('p1', 'assets-prompts.md', prompts(...all, 'S06', 'S07'));
  const expectedSha256 = sha256Of(readText('p1', 'assets-prompts.md'));
  const write = (args: object) => send(args, 'promptMaster');
  // The storyboard has no S06 any more, and S07 is a chart by now.
  expect((await write({ content: prompts(...half), expectedSha256 })).lostShots).toEqual([
    'S03',
    'S04',
    'S05',
  ]);
  // Four of the five needed shots are there by now, well over half, and S05 alone still keeps the
  // text from being written. The tolerance for a few missing shots does not apply to a text that
  // goes on after a refusal.
  expect((await write({ content: prompts('S03', 'S04'), append: true })).lostShots).toEqual(['S05']);
  expect(await write({ content: prompts('S05'), append: true })).toMatchObject({ success: true });
});

// Both rows drop S03, one old shot of three. The first does so with nothing noted on the canvas,
// and the second has it listed as removed and brings a new S04 besides.
test.each([
  ['fewer than half', ['S01', 'S02'], []],
  ['one that the user has removed on the canvas', ['S01', 'S02', 'S04'], ['S03']],
])('a storyboard may leave out %s', async (_, ids, removedShots) => {
  const old = shotList('S01', 'S02', 'S03');
  putFile('p1', 'storyboard.md', old);
  const shots = [{ id: 'S01' }];
  // removedShots sits in the data of the storyboard node, beside the shots still shown. The first
  // row leaves it empty, so there the text passes on the count alone.
  const board = { id: 'b', type: 'storyboard', position: { x: 0, y: 0 }, data: { shots, removedShots } };
  putFile('p1', 'canvas.json', JSON.stringify({ nodes: [board], edges: [] }));
  const answer = await send({ content: shotList(...ids), expectedSha256: sha256Of(old) });
  expect(answer).toMatchObject({ success: true });
});

test('who writes a storyboard hears how much of it was read', async () => {
  // One shot covers 0-5s, so 5 seconds were read against the 15 in the header, and the message
  // names both numbers. A table that was parsed in part shows up the same way.
  expect((await send({ content: shotList('S01') })).message).toContain(
    '1 个镜头，共 5 秒，而 Duration 写的是 15s',
  );
  const expectedSha256 = sha256Of(readText('p1', 'storyboard.md'));
  const whole = await send({ content: shotList('S01', 'S02', 'S03'), expectedSha256 });
  // Three shots add up to 15 seconds, as the header says. The end anchor makes sure that no remark
  // about Duration follows when the two agree.
  expect(whole.message).toMatch(/3 个镜头，共 15 秒$/);
});

// The flag says whether the text may be written to ep-001. An id counts in front matter and in a
// list under the title, and the short form `ep-2` is reported as ep-002. In the last row the
// foreign id stands under a second-level heading and does not count.
test.each([
  ['---\nepisodeId: ep-002\n---\n\n# 第2集', false],
  ['# 第2集\n\n- **episodeId**: `ep-2`', false],
  ['---\nepisodeId: ep-001\n---\n\n# 第1集', true],
  ['# 第1集\n\n## Handoff\n\nepisodeId: ep-002', true],
])('in the first episode a script that begins with %j is written: %s', async (header, written) => {
  await makeProject({ id: 'series' }, 2);
  putFile('series', 'episodes/ep-001/script.md', '第一集，用户写的。');
  const { sha256 } = await callTool(
    createWorkspaceReadFileTool(),
    { relativePath: 'episodes/ep-001/script.md' },
    { projectId: 'series' },
  );
  const more = { projectId: 'series', episodeId: 'ep-001' };
  const script = `${header}\n\n## Slogan\n\n${'x'.repeat(700)}`;
  // The hash goes along only where the script should be written. The refused rows leave it out
  // although a file exists, which shows that the wrong episode is reported ahead of the conflict.
  const answer = await commit(script, written ? sha256 : undefined, more, 'viralWriter');
  expect(answer.success).toBe(written);
  // Nothing that would let the same text through.
  if (!written) expect(answer).toEqual({ success: false, message: expect.stringContaining('ep-002') });
});

test('a report on source material holds a proposal that the user can be shown, or is not written', async () => {
  // A project with source material is what makes the proposal block a duty. The project p1 has
  // none, and its reports pass without one.
  const sourceMaterial = { kind: 'novel' as const, fileName: 'a.txt', relativePath: 'a.txt', charCount: 9 };
  const shortDramaProfile = { sourceMaterial } as ShortDramaProfile;
  await makeProject({ id: 'drama', projectType: 'short-drama', shortDramaProfile }, 2);
  const more = { projectId: 'drama' };
  const proposal = { episodeCount: 2, genrePlaybookId: 'revenge', cutSummary: '删', conflicts: ['12 → 2'] };
  const block = (fields: object) => `\n\n\`\`\`adaptation-proposal\n${JSON.stringify(fields)}\n\`\`\`\n`;
  const append = (content: string) =>
    callTool(createCommitPlanArtifactTool('researcher'), { content, append: true }, { ...run, ...more });
  // Only conflicts is at fault here: with the plain string in the list the report is refused, and
  // with an empty list the same fields pass further down.
  const wrong = { ...proposal, sourceKind: 'novel', hasMaterialChanges: true };
  expect(await commit(research('tea') + block(wrong), undefined, more)).toMatchObject({
    success: false,
    validationFeedback: expect.stringContaining('conflicts'),
  });
  // The feedback counts the proposal blocks it found, and this report has none.
  expect((await commit(research('tea'), undefined, more)).validationFeedback).toContain('found 0');
  // Just the block is sent. It joins the report refused a moment ago, so the long text need not be
  // written again to mend what was missing.
  expect(await append(block({ ...wrong, conflicts: [] }))).toMatchObject({ success: true });

  // Once the user has decided, a report no longer needs a proposal. One that brings this block is
  // still refused, so the decision lifts the duty and not the check.
  const adaptationDecision = { decision: 'accept_recommended', proposalHash: 'h', decidedAt: '2026-01-01' };
  const decided = { ...shortDramaProfile, adaptationDecision } as ShortDramaProfile;
  await makeProject({ id: 'decided', projectType: 'short-drama', shortDramaProfile: decided }, 2);
  const later = { projectId: 'decided' };
  expect((await commit(research('tea') + block(wrong), undefined, later)).success).toBe(false);
  expect((await commit(research('tea'), undefined, later)).success).toBe(true);
});

test('a replication that leaves its reference is not written, and its own breakdown is no fault of the text', async () => {
  await makeProject({ id: 'replica', projectType: 'viral-replicate' });
  const more = { projectId: 'replica' };
  // The role lands in the narrativeRole cell of the single beat, which is the one thing that
  // differs between the texts of this test.
  const script = (role: string) =>
    `# S\n\n## Reference Beat Map\n\n| beatId | durationRatio | narrativeRole | scriptSegment |\n|--|--|--|--|\n| beat-001 | 1 | ${role} | Tea |\n\n## Slogan\n\n${'x'.repeat(700)}`;
  const write = (role: string, seen?: string) => commit(script(role), seen, more, 'viralWriter');
  // No breakdown exists yet, so there is nothing to hold the beat against and 'turn' passes.
  expect((await write('turn')).success).toBe(true);
  putFile('replica', 'vudezi-brief.json', JSON.stringify(makeBrief()));
  const good = await write('hook', sha256Of(script('turn')));
  expect(good.success).toBe(true);
  // The hash of the last good text is passed, which rules out a conflict. The refusal comes from
  // the beat, whose role in the breakdown is hook, and the file keeps the earlier script.
  expect((await write('turn', good.sha256)).validationFeedback).toContain('narrativeRole');
  expect(readText('replica', 'script.md')).toBe(script('hook'));
});

test('a document that holds only its heading is nobody to be asked about', async () => {
  // Front matter and a title count as an empty document, so no hash is asked for. One line below
  // the title, as in the second file, is enough to bring the conflict back.
  putFile('p1', 'research.md', '---\nstatus: stale\n---\n\n# EP01\n\n');
  expect(await commit(research('tea'))).toMatchObject({ success: true });
  putFile('p1', 'research.md', '# EP01\n\nMy own words');
  expect(await commit(research('milk'))).toMatchObject({ success: false, conflict: true });
});

test('of two first commits at once one wins', async () => {
  // Neither call passes a hash, so the later one must find the file of the earlier one and be
  // refused. That holds only if looking at the file and writing it are one step for the two calls.
  const answers = await Promise.all([commit(research('tea')), commit(research('milk'))]);
  // Which of them wins is left open. If both were refused, winner would be undefined and the last
  // line would fail, so the test asks for exactly one.
  const [winner, ...others] = answers.filter(({ success }) => success);
  expect(others).toEqual([]);
  expect(winner.sha256).toBe(sha256Of(readText('p1', 'research.md')));
});

test('a text that breaks the rules changes nothing', async () => {
  expect(await commit('short')).toMatchObject({
    success: false,
    message: '候选内容未通过语义校验，未修改磁盘文件',
    validationFeedback: expect.stringContaining('research.md'),
  });
  expect(readdirSync(getProjectDir('p1'))).not.toContain('research.md');
});

// The second row names a project that is not made, the third a series without an episode, and the
// fourth an episode beyond the two that exist.
test.each([
  [{ planExecutionId: '' }, 'researcher', '缺少可信执行上下文（projectId / planExecutionId / toolCallId）'],
  [{ projectId: 'gone' }, 'researcher', '项目不存在: gone'],
  [{ projectId: 'series' }, 'viralWriter', '系列项目提交 script.md 需要可信 episodeId'],
  [
    { projectId: 'series', episodeId: 'ep-009' },
    'viralWriter',
    '无法解析 script.md 的分集路径（缺少 episode 身份）',
  ],
])('with %j the %s commits nothing', async (more, primitive, message) => {
  await makeProject({ id: 'series' }, 2);
  // The text is a research report even where viralWriter sends it. The message is still about the
  // identity, so that is settled before the content is judged.
  expect(await commit(research('tea'), undefined, more, primitive)).toMatchObject({
    success: false,
    message,
  });
});

test('research of a series lies beside its episodes', async () => {
  await makeProject({ id: 'series' }, 2);
  // An episode is given and has no effect on the path: research belongs to the whole series, while
  // a script needs the episode to find its folder.
  const more = { projectId: 'series', episodeId: 'ep-002' };
  expect((await commit(research('tea'), undefined, more)).relativePath).toBe('research.md');
});

test('the look of a project is read and patched', async () => {
  const read = await callTool(createReadVisualSpecTool());
  expect(read).toMatchObject({ success: true, spec: { revision: 0 }, message: '已读取 visual-spec.json' });
  const patch = await callTool(createPatchVisualSpecTool(), { style: 'noir' });
  expect(patch).toMatchObject({
    spec: { revision: 1, source: 'agent' },
    message: '已更新 visual-spec.json (revision 1)',
  });
  expect(patch.context).toContain('`noir`');
  // A patch without fields is refused, so the revision does not rise for a change that changes
  // nothing.
  expect(await callTool(createPatchVisualSpecTool())).toEqual({
    success: false,
    message: 'patch_visual_spec: 至少提供一个字段',
  });
});

test("a reference film's breakdown changes field by field, and never into a wrong one", async () => {
  const brief = {
    version: '1',
    source: { fileName: 'a.mp4', durationSec: 10, aspectRatio: '9:16', resolution: '720x1280' },
    summary: 'old',
    structure: { type: 'a', formula: 'b', phases: [] },
    beats: [{ index: 1, startSec: 0, endSec: 10, durationRatio: 1, narrativeRole: 'hook', shotHints: [] }],
    hook: { type: 'a', first3s: { visual: '', subtitle: '', retentionReason: '' } },
    subtitleStrategy: { style: 'a', patterns: [] },
    editingRhythm: { overall: 'fast', climaxHoldSec: 2 },
    viralMechanisms: [],
    imitation: { keep: [], avoid: ['x'] },
    optimizations: [],
    constraints: { targetDurationSec: 10, aspectRatio: '9:16' },
  };
  const patch = (fields: object) => callTool(createPatchVudeziBriefTool(), fields);
  // There is no breakdown yet. The failed read comes back as a message in the answer and is not
  // thrown at the caller.
  expect((await patch({ summary: 'new' })).message).toContain('ENOENT');
  putFile('p1', 'vudezi-brief.json', JSON.stringify(brief));
  // A given field replaces the old one as a whole: climaxHoldSec is gone afterwards because the
  // new editingRhythm leaves it out. The empty beats list is passed over, and the one beat stays.
  const patched = await patch({ editingRhythm: { overall: 'slow' }, beats: [] });
  expect(patched).toMatchObject({ success: true, message: '已更新 vudezi-brief.json' });
  expect(JSON.parse(readText('p1', 'vudezi-brief.json'))).toEqual({
    ...brief,
    editingRhythm: { overall: 'slow' },
  });
  expect((await patch({})).message).toBe('patch_vudezi_brief: 至少提供一个字段');
});
