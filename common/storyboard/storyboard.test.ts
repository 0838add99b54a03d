/*
 * Pins down how loose shots are normalised and validated, and which texts count as the output of a
 * planning step. Normalising turns even a bare string into a whole shot, while validating reports
 * what is wrong, so a normalised shot serves as the valid starting point for the validation test.
 * The later tests cover the instructions given for failed files and the helpers for plan file
 * names and paths.
 */
import { expect, test } from 'vitest';
import {
  buildPlanArtifactOutputFormat,
  buildPlanArtifactRepairInstructions,
  DELEGATION_OUTPUT_FORMAT_SECTION,
  episodeIdFromPath,
  getProjectTypePlanArtifactSpec,
  isPlanMarkdownPath,
  matchesPlanArtifactMarkers,
  normalizeStoryboardShot,
  parseShotDurationSeconds,
  renderStoryboardShotFieldReference,
  summarizePlanFileStatus,
  VERSION_HEADING_PATTERN,
  validateStoryboardShot,
} from '.';

/**
 * With this node and index 0 a missing id becomes "shot-node-a-1", which the rows below rely on.
 */
const shotOf = (raw: unknown) => normalizeStoryboardShot(raw, { nodeId: 'node-a', index: 0 });

test('a loose shot becomes a whole one', () => {
  // The strict comparison also proves that the unknown key `extra` is dropped. `time` gives the 8
  // seconds and still stays in `customFields`.
  expect(shotOf({ shotId: 'S01', Camera: '中近景固定', time: '0-8s', extra: 1 })).toStrictEqual({
    id: 'S01',
    shotNumber: 1,
    scene: '',
    shotType: 'A-roll',
    description: '',
    dialogue: '',
    cameraMovement: '中近景固定',
    duration: 8,
    customFields: { time: '0-8s' },
  });
});

// `id` beats `shotId` in whichever order they come. "ID" and a number are not taken as ids, but an
// empty string is kept. `time` stands in for a missing duration: "3-9s" gives 6, yet an unreadable
// duration such as "long" gives 0 although a time is there.
test.each([
  [{ shotId: 'a', id: 'b' }, { id: 'b' }],
  [{ id: 'b', shotId: 'a' }, { id: 'b' }],
  [{ ID: 'x' }, { id: 'shot-node-a-1' }],
  [{ id: 7 }, { id: 'shot-node-a-1' }],
  [{ id: '' }, { id: '' }],
  ['text', { id: 'shot-node-a-1', customFields: {} }],
  [{ speakerName: 'B', customFields: { speaker: 'A' } }, { customFields: { speaker: 'A' } }],
  [{ sfx: 'whoosh' }, { customFields: {} }],
  [{ soundEffect: 'whoosh' }, { customFields: { sfx: 'whoosh' } }],
  [{ duration: '5s' }, { duration: 5 }],
  [{ customFields: { time: '3-9s' } }, { duration: 6 }],
  [{ duration: 'long', customFields: { time: '3-9s' } }, { duration: 0 }],
])('the shot of %j has %j', (raw, fields) => {
  expect(shotOf(raw)).toMatchObject(fields);
});

// Whole seconds here: 2.5 to 5 is 2.5, rounded to 3. A range that runs backwards gives 0.
// `readLengths` differs, as it keeps fractions.
test.each([
  ['0-8s', 8],
  ['2.5–5', 3],
  ['7.6 sec', 8],
  ['8-3', 0],
  ['12', 12],
  ['—', 0],
  ['soon', 0],
])('%s is %i seconds', (text, seconds) => {
  expect(parseShotDurationSeconds(text)).toBe(seconds);
});

test('a wrong shot is told field by field', () => {
  const whole = shotOf({ id: 'a' });
  expect(validateStoryboardShot(whole, 'p')).toEqual([]);
  // What is no object at all yields a single issue instead of one for each field.
  expect(validateStoryboardShot('text', 'p')).toMatchObject([
    { path: 'p.shot', code: 'missing_field', autoFixable: false },
  ]);
  // The key has to be gone for this: an empty scene is valid, as the whole shot above shows. An
  // empty id is an issue although normalising keeps it, and 1.5 as a shot number counts as
  // missing. Matching an array also checks its length and order.
  const { scene: _, ...withoutScene } = whole;
  expect(validateStoryboardShot({ ...withoutScene, shotNumber: 1.5, id: '' }, 'p')).toMatchObject([
    {
      path: 'p.id',
      code: 'schema_mismatch',
      suggestion: 'map existing field `shotId`, `shot_id`, `镜头ID` to `id`',
    },
    { path: 'p.shotNumber', code: 'missing_field', autoFixable: false },
    { path: 'p.scene', code: 'missing_field', autoFixable: true },
  ]);
});

test('the field reference lists fields and their sources', () => {
  const text = renderStoryboardShotFieldReference();
  expect(text).toContain(
    '| `scene` | string | ✓ | Visual Action / Subject / Product Role | scene — 画面/场景 |',
  );
  expect(text).toContain('| `customFields.bgm` |  | — | 配乐（备注） — 通常留空');
});

test('each project type has its own idea of a script', () => {
  const concept = '## Creative Concept';
  expect(matchesPlanArtifactMarkers('viralWriter', concept)).toBe(true);
  // The same text that passed without a project type fails here, which shows that spaces, capitals
  // and the underscore do not keep the type from being recognised.
  expect(matchesPlanArtifactMarkers('viralWriter', concept, ' Short_Drama ')).toBe(false);
  expect(matchesPlanArtifactMarkers('viralWriter', '△ 她转身', 'shortdrama')).toBe(true);
  expect(matchesPlanArtifactMarkers('viralWriter', '## 2. Reference Beat Map', 'viral-replicate')).toBe(true);
  expect(matchesPlanArtifactMarkers('assetGraphBuilder', 'anything')).toBe(true);
  expect(getProjectTypePlanArtifactSpec('viralWriter', 'viral_replicate')?.contentMarkers).toHaveLength(6);
});

test('a report is one in any language', () => {
  const isReport = (text: string) => matchesPlanArtifactMarkers('researcher', text);
  expect(['## 核心结论', '# Tea\n\n## Key findings\nA\n\n## Sources\nB'].every(isReport)).toBe(true);
  // An announcement with one heading is not yet a report.
  expect(isReport('I will look into tea now.\n\n## Plan')).toBe(false);
});

test('a key that is no planning step asks for nothing', () => {
  expect(buildPlanArtifactOutputFormat('videoEditor')).toBe('');
  // Even an empty text passes for an unknown key, so nothing is demanded of other sub-agents.
  expect(matchesPlanArtifactMarkers('videoEditor', '')).toBe(true);
  expect(buildPlanArtifactRepairInstructions('videoEditor', 'x', 'format')).toContain('output 未通过');
});

test('what to do about a failed file depends on the reason', () => {
  const repair = (kind: string, feedback = 'x') =>
    buildPlanArtifactRepairInstructions(
      kind === 'json' ? 'assetGraphBuilder' : 'viralWriter',
      feedback,
      kind,
    );
  // Within "missing" the feedback decides: one that names script.md as not written asks for
  // completion, a bare "x" for delegating the step again.
  expect(repair('missing', '预期文件 script.md 未落盘。')).toContain('增量补全');
  expect(repair('missing')).toContain('重新委派 viralWriter');
  expect(repair('json')).toContain('mode: incremental');
  expect(repair('other')).toContain('commit_plan_artifact');
  expect(DELEGATION_OUTPUT_FORMAT_SECTION).toContain(
    '| storyboardMaster | storyboard.md | 单套完整 Shot List | ≥600 字节 |',
  );
});

test('plan files and their paths', () => {
  // The string "true" is not `true`, so one file counts as finished.
  expect(summarizePlanFileStatus({ 'script.md': true, 'canvas.json': 'true' }).completed).toBe(1);
  expect(episodeIdFromPath('episodes/ep-002/script.md')).toBe('ep-002');
  // Fails twice over: "my-episodes" is not the folder "episodes", and the id has four digits.
  expect(episodeIdFromPath('my-episodes/ep-0021/a')).toBeUndefined();
  expect(isPlanMarkdownPath('episodes/ep-001/script.md')).toBe(true);
  expect(isPlanMarkdownPath('canvas.json')).toBe(false);
  // The heading may stand on a later line and in small letters; the match returns it as written.
  expect(VERSION_HEADING_PATTERN.exec('a\n## 2. version_003 x')?.[1]).toBe('version_003');
});
