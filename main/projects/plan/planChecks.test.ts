/*
 * Tests the plan checks from the inside out: first the text of a single file, then beat map and
 * shot list against a brief, and last whole projects on disk. The early tests pass text straight
 * to the checks. The later ones make the project p1 and add files between the expectations, so the
 * order of the steps within a test matters. The brief and the beatMap helper are shared by the
 * tests of beats and of replications.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeBrief } from '../../../common/breakdown/fixtures';
import { emptyShot } from '../../../common/storyboard';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { refreshVoiceCatalogContext, takeOwnVoices } from '../../settings';
import {
  listFailingPlanFiles,
  readProjectById,
  validatePlanArtifactContent,
  validatePlanArtifactOnDisk,
  validatePlanDraft,
  validatePlanStep,
} from '..';
import { checkBeatMapAgainstBrief, checkStoryboardBeatsAgainstBrief, parseBeatMapRows } from './planChecks';

// Vitest runs a function returned from beforeEach as clean-up; void makes sure that nothing is
// returned.
beforeEach(() => void useFreshHome());
/**
 * Filler of 700 bytes, more than the 600 a script needs, so that the size check lets the text
 * through to the rule under test.
 */
const long = 'x'.repeat(700);
/**
 * Gives undefined for a text that passes.
 */
const feedbackOf = (primitive: string, text: string, context = {}) => {
  const verdict = validatePlanArtifactContent(primitive, text, context);
  return verdict.ok ? undefined : verdict.feedback;
};

// The first script is one byte short of the minimum. A step without a file passes even with empty
// text. Among the prompts, an aiSfx heading opens no entry and a lone dash counts as no prompt. In
// the last row S03 has a prompt but no shotId and S04 a shotId but no prompt: two halves in
// different entries do not make a whole one.
test.each([
  ['viral-writer', 'Slogan'.padEnd(599), {}, 'script.md 过短（599 字节，至少需要 600）。'],
  ['viralWriter', long, {}, 'script.md 缺少建议章节（Creative Concept'],
  ['viralWriter', `Slogan ${long}`, {}, undefined],
  ['videoEditor', '', {}, undefined],
  ['storyboardMaster', `| Shot ID | Scene |\n${long}`, {}, 'projectType=general 下必须为每个 VERSION'],
  ['storyboardMaster', `# 分镜 Shot List\n| ID | sfx |\n${long}`, {}, '没有 Shot ID 列'],
  ['storyboardMaster', `| Shot ID | Scene |\n${long}`, { projectType: 'tvc' }, undefined],
  ['storyboardMaster', `| Shot ID | Scene | SFX |\n${long}`, { projectType: 'talking_head' }, undefined],
  ['promptMaster', `### Shot 3 — aiSfx\n- shotId: 3\n- prompt: wind\n${long}`, {}, '须含至少一条 shot 级'],
  ['promptMaster', `### Shot 3 — aiImage\n- shotId: 3\n- prompt: |\n    a cat\n${long}`, {}, undefined],
  ['promptMaster', `### S03 - aiVideo\n- shotId: 3\n- prompt: "a cat"\n\n${long}`, {}, undefined],
  ['promptMaster', `### S03 - aiVideo\n* shotId: 3\n* prompt: a cat\n\n${long}`, {}, undefined],
  ['promptMaster', `### S03 - aiVideo\n- shotId: 3\n- prompt: —\n${long}`, {}, '须含至少一条 shot 级'],
  [
    'promptMaster',
    `### S03 - aiVideo\n- prompt: cat\n### S04 - aiImage\n- shotId: 4\n${long}`,
    {},
    '须含至少',
  ],
])('%s: %.40s', (primitive, text, context, feedback) => {
  const found = feedbackOf(primitive, text, context);
  if (feedback) expect(found).toContain(feedback);
  else expect(found).toBeUndefined();
});

test('a canvas is told where it is broken, or what it lacks', () => {
  const broken = `{\n"nodes": [\n${' '.repeat(80)}],\n"edges": [],\n}`;
  expect(feedbackOf('assetGraphBuilder', broken)).toMatch(
    /^canvas.json 不是合法 JSON（第 5 行第 1 列（offset \d+）/,
  );
  const empty = JSON.stringify({ nodes: [{ id: 'a', type: 'aiText', data: {} }], edges: [], meta: long });
  // The same line comes twice, once from the summary and once from the formatted list of errors.
  expect(feedbackOf('assetGraphBuilder', empty)).toBe(
    'nodes[a].data.prompt: aiText requires non-empty data.prompt\n'.repeat(2) +
      '请 B 级增量委派 assetGraphBuilder（mode: incremental）修复 canvas.json。',
  );
});

test('a canvas names only voices that are offered', async () => {
  const node = { id: 'a', type: 'aiAudio', data: { prompt: 'Hi', text: 'Hi', voice: 'gone' } };
  const text = JSON.stringify({ nodes: [node], edges: [], meta: long });
  // With a catalog of one voice there is a list to hold the name against, and "gone" is not on it.
  await refreshVoiceCatalogContext([{ id: 'v1', name: 'One' }]);
  expect(feedbackOf('assetGraphBuilder', text)).toContain('aiAudio voice "gone" is not in the TTS catalog');
  // Orders put one of these in its place: nobody has to repair what was planned before they were entered.
  takeOwnVoices({ newApi: { ownVoices: 'alloy, nova' } });
  expect(feedbackOf('assetGraphBuilder', text)).toBeUndefined();
  takeOwnVoices({ newApi: {} });
  // The own voices are withdrawn first, since they alone would let the name pass. With an empty
  // catalog, too, there is nothing left to compare it with.
  await refreshVoiceCatalogContext([]);
  expect(feedbackOf('assetGraphBuilder', text)).toBeUndefined();
});

/**
 * The beats last one and two of three seconds, hence 0.333 and 0.667. The blank after "hook" shows
 * that the role of the brief is trimmed before it is compared.
 */
const brief = makeBrief({
  source: { fileName: 'a.mp4', durationSec: 3, aspectRatio: '9:16', resolution: '1x1' },
  beats: [0.333, 0.667].map((durationRatio, at) => ({
    index: at + 1,
    startSec: at,
    endSec: at === 0 ? 1 : 3,
    durationRatio,
    narrativeRole: at === 0 ? 'hook ' : 'turn',
    shotHints: [],
  })),
  imitation: { keep: [], avoid: ['Brand'] },
});

/**
 * Heading and column names vary in case, number, blanks, underscore and hyphen, which the parser
 * has to level out. The table ends at "## Next", not at "### Notes": were beat-009 read as well,
 * it would be reported as unknown to the brief.
 */
const beatMap = (...rows: string[]) =>
  [
    '# S',
    '## 2. reference beat map',
    '| Beat_ID | duration ratio | Narrative-Role | scriptSegment |',
    '|--|:-:|--|--|',
  ]
    .concat(rows, '### Notes', '## Next', '| beat-009 | 1 | x | x |')
    .join('\n');
const [first, second] = ['| beat-0001 | 0.334 | hook | Hi |', '| 2 | 0.667 | turn | Now |'] as const;

// A ratio may be off by 0.001, so 0.3336 passes and 0.335 does not. "33%" is no number and fails
// as NaN. The row of totals has no beat id and is passed over, and a beat may come twice. A
// forbidden word is also found inside a longer one, as Brand in "Brands".
test.each([
  ['| BEAT-1 | 0.3336 | hook | Hi |', undefined],
  ['| 2 | 0.667 | turn | Twice |', undefined],
  ['| 合计 | 1 | | |', undefined],
  ['| 3 | 0.333 | hook | Hi |', 'Beat Map 的 beat-003 不在 vudezi-brief.json 里'],
  ['| 1 | 33% | hook | Hi |', 'Beat Map beat-001 durationRatio NaN 与 brief 0.333 不一致'],
  ['| 1 | 0.335 | hook | Hi |', 'Beat Map beat-001 durationRatio 0.335 与 brief 0.333 不一致'],
  ['| 1 | 0.333 | twist | Hi |', 'Beat Map beat-001 narrativeRole 与 brief 不一致'],
  ['| 1 | 0.333 | hook | |', 'Beat Map beat-001 scriptSegment 为空'],
  ['| 1 | 0.333 | hook | New Brands |', 'Beat Map beat-001 scriptSegment 含禁止词：Brand'],
])('a script with the beat %s', (row, fault) => {
  // The second row is sound, so a fault can come only from the row under test.
  expect(checkBeatMapAgainstBrief(beatMap(row, second), brief)).toBe(fault);
});

test('a storyboard reaches every beat that the script has kept', () => {
  // The row before the heading lies outside the shot list and must not count.
  const board = (...ids: string[]) =>
    ['| 9 |', '### Shot List', '| Shot | Beat ID |', '|--|--|', ...ids.map((id) => `| 1 | ${id} |`)].join(
      '\n',
    );
  expect(checkStoryboardBeatsAgainstBrief(board('1', 'beat-2'), brief)).toBeUndefined();
  expect(checkStoryboardBeatsAgainstBrief(board('1'), brief)).toBe(
    'storyboard Shot List 缺少 beatId beat-002',
  );
  // Another heading closes the shot list, so the 2 below the notes does not reach the second beat.
  expect(checkStoryboardBeatsAgainstBrief(`${board('1')}\n### Notes\n| 1 | 2 |`, brief)).toContain(
    'beat-002',
  );
  // This script has kept only the second beat, so the board need not show the first.
  expect(checkStoryboardBeatsAgainstBrief(board('2'), brief, beatMap(second))).toBeUndefined();
  expect(checkStoryboardBeatsAgainstBrief(board('1'), brief, beatMap(second))).toContain('beat-002');
  expect(parseBeatMapRows('no map')).toEqual([]);
});

test('stored files are checked where they lie', async () => {
  await makeProject({ projectType: 'tvc' }, 1);
  expect(await validatePlanArtifactOnDisk('p1', 'viral-writer')).toEqual({
    ok: false,
    reason: 'missing',
    feedback: '预期文件 episodes/ep-001/script.md 未落盘。',
  });
  // The file is there now, so the complaint changes from its absence to its size, still with the
  // path inside the episode.
  putFile('p1', 'episodes/ep-001/script.md', 'short');
  expect(await validatePlanArtifactOnDisk('p1', 'viralWriter')).toMatchObject({
    feedback: 'episodes/ep-001/script.md 过短（5 字节，至少需要 600）。',
  });
  putFile('p1', 'episodes/ep-001/script.md', `Slogan ${long}`);
  // The script passes now, which leaves the later files, none of them written yet.
  expect(await listFailingPlanFiles('p1')).toEqual(['storyboard.md', 'assets-prompts.md', 'canvas.json']);
});

test('a replication is held to its breakdown', async () => {
  await makeProject({ projectType: 'viral-replicate' });
  putFile('p1', 'research.md', `Platform Brief ${long}`);
  // The second beat has the ratio 0.5 where the brief has 0.667, so this script stays wrong to the
  // end of the test.
  putFile('p1', 'script.md', `${beatMap(first, '| 2 | 0.5 | turn | Now |')}\nSlogan ${long}`);
  const research = () => validatePlanArtifactOnDisk('p1', 'researcher');
  // The research text itself is long enough; what is missing is the brief that has to lie beside
  // it.
  expect(await research()).toMatchObject({ reason: 'missing', feedback: 'vudezi-brief.json 未落盘或无效' });
  putFile('p1', 'vudezi-brief.json', JSON.stringify(brief));
  expect(await research()).toEqual({ ok: true });
  expect(await validatePlanArtifactOnDisk('p1', 'viralWriter')).toMatchObject({ reason: 'format' });
  // A storyboard is right once its script is; to write it, it need not wait for that.
  const storyboard = `### Shot List\n| Shot ID | Beat ID |\n| 1 | 1 |\n| 2 | 2 |\n${long}`;
  putFile('p1', 'storyboard.md', storyboard);
  // The board reaches both beats, so its only fault is the one in the script on which it builds.
  expect(await validatePlanArtifactOnDisk('p1', 'storyboardMaster')).toMatchObject({ isElsewhere: true });
  const project = (await readProjectById('p1'))!;
  expect(await validatePlanDraft(project, 'storyboardMaster', storyboard)).toEqual({ ok: true });
});

test('what the user has made of a finished text is good, and agents may go on with it', async () => {
  const project = await makeProject({ projectType: 'viral-replicate' });
  putFile('p1', 'vudezi-brief.json', JSON.stringify(brief));
  const isGood = async (step = 'viralWriter') => (await validatePlanArtifactOnDisk('p1', step)).ok;
  const isTaken = async (step: 'viralWriter' | 'storyboardMaster', text: string) =>
    (await validatePlanDraft(project, step, text)).ok;
  // Far too short and without a beat map. Nothing is noted about its origin yet, so the usual
  // rules hold.
  putFile('p1', 'script.md', '一只杯子。');
  expect([await isGood(), await isTaken('viralWriter', '两只杯子。')]).toEqual([false, false]);

  // Its agent had written something else.
  putFile('p1', '.plan-origins.json', JSON.stringify({ 'script.md': { own: 'x', from: {} } }));
  // The noted print "x" can match no text, as real ones have 24 hex digits. The script therefore
  // counts as changed since its agent wrote it, and both the file and a new draft pass.
  expect([await isGood(), await isTaken('viralWriter', '两只杯子。')]).toEqual([true, true]);
  const board = `### Shot List\n| Shot ID | Scene |\n| 1 | Cup |\n${long}`;
  putFile('p1', 'storyboard.md', board);
  // The board has no column for beats, and passes because the user's script has no beat map to
  // follow.
  expect([await isTaken('storyboardMaster', board), await isGood('storyboardMaster')]).toEqual([true, true]);
  // The freedom has a limit: a heading with no text below it is no script.
  putFile('p1', 'script.md', '# 脚本\n');
  expect(await isGood()).toBe(false);
});

test('a stored canvas is the user’s, unless an agent was stopped at it', async () => {
  await makeProject();
  const shots = [{ ...emptyShot(1), shotType: 'B-roll' }];
  const film = { id: 'film', type: 'aiVideo', data: { width: 853, height: 480 } };
  const nodes = [{ id: 'board', type: 'storyboard', data: { shots } }, film];
  // Stores the canvas and gives two answers, first for the file as it lies there, then for the
  // step that should have made it.
  const verdicts = async (canvas: object | string) => {
    putFile('p1', 'canvas.json', typeof canvas === 'string' ? canvas : JSON.stringify(canvas));
    const checks = [validatePlanArtifactOnDisk, validatePlanStep];
    return Promise.all(checks.map(async (check) => (await check('p1', 'assetGraphBuilder')).ok));
  };
  expect(await verdicts('{')).toEqual([false, false]);
  // A canvas without nodes fails both ways, though its JSON is sound.
  expect(await verdicts({ nodes: [], edges: [] })).toEqual([false, false]);
  expect(await verdicts({ nodes: [film], edges: [] })).toEqual([true, false]);
  expect(await verdicts({ nodes, edges: [] })).toEqual([true, false]);
  const own = { id: 'own', type: 'aiImage', data: { resultImageUrl: 'a.png' } };
  // A picture that already has its result does not make the step count as done either.
  expect(await verdicts({ nodes: [...nodes, own], edges: [] })).toEqual([true, false]);
  putFile('p1', '.plan-origins.json', JSON.stringify({ 'canvas.json': { own: 'x', from: {} } }));
  // The same nodes as before, but now the note shows that the canvas differs from what its agent
  // wrote, and this alone turns the second answer.
  expect(await verdicts({ nodes, edges: [] })).toEqual([true, true]);
});
