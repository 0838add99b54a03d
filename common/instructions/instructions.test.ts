/*
 * Pins down which texts the agents are given, first with no run kinds, where shared sections are
 * chosen by agent id alone, then for particular runs, where the kinds narrow them. The texts come
 * from the shipped Markdown, so renaming a heading or changing a marker there can fail these tests
 * without any change in code.
 */
import { expect, test } from 'vitest';
import {
  AGENT_DEFINITIONS,
  composeAgentInstructions,
  getAgentDefinition,
  getAgentInstructions,
  type RunKind,
} from '.';

const agent = ['项目产物编辑', 'Skill 与项目文件'];
/**
 * Not the first list with an addition at its end: the middle heading has to stand between the two,
 * since order is compared.
 */
const delegated = ['项目产物编辑', '增量委派', 'Skill 与项目文件'];

// Which shared sections an agent reads, by the beginning of their headings, in this order.
test.each([
  [
    'orchestrator',
    [
      ...delegated,
      'canvas.json 委派路由',
      '音效目录工具',
      'viral-replicate 核心边界',
      '阶段 0：爆款复刻',
      'short-drama 核心边界',
      '阶段 0：短剧',
      '多集项目核心边界',
      'Visual spec SSOT',
    ],
  ],
  ['researcher', [...delegated, '委派产出', 'viral-replicate 核心边界', 'short-drama 核心边界']],
  [
    'viral-writer',
    [...delegated, '委派产出', 'viral-replicate 核心边界', 'short-drama 核心边界', '多集项目核心边界'],
  ],
  [
    'storyboard-master',
    [
      ...delegated,
      '委派产出',
      '口播音效场景公式',
      'viral-replicate 核心边界',
      'short-drama 核心边界',
      '多集项目核心边界',
      'Visual spec SSOT',
    ],
  ],
  [
    'prompt-master',
    [...delegated, '委派产出', 'short-drama 核心边界', '多集项目核心边界', 'Visual spec SSOT'],
  ],
  [
    'asset-graph-builder',
    [
      ...delegated,
      'canvas.json 输出规则',
      'canvas.json 修复与增量编辑',
      'patch_canvas_json 路径规则',
      '口播 sfx query 词汇表',
      'viral-replicate 核心边界',
      'short-drama 核心边界',
      '多集项目核心边界',
      'Visual spec SSOT',
    ],
  ],
  ['asset-generator', [...agent, 'canvas.json（只读）', '口播 sfx query 词汇表', 'short-drama 核心边界']],
  [
    'video-editor',
    [
      ...delegated,
      'canvas.json → ZeravUraru 组装手册',
      '视频剪辑与创作 skill 指针',
      'ZeravUraru 字幕字体速查表',
      'ZeravUraru 多轨音量推荐表',
      '口播花字动画 × 音效搭配',
      'short-drama 核心边界',
      '多集项目核心边界',
    ],
  ],
  ['text-generator', agent],
])('%s reads the sections that are for it', (id, sections) => {
  const headings = composeAgentInstructions(id).match(/^## .*/gm) ?? [];
  // The whole list is compared, so a missing, extra or moved section fails. Each beginning goes
  // into a pattern unescaped: the dot in canvas.json matches any character, and an ASCII
  // parenthesis would act as a group.
  expect(headings).toEqual(sections.map((start) => expect.stringMatching(`^## ${start}`)));
});

test('a definition is found by its exact id, and its text is complete', () => {
  expect(getAgentDefinition('Researcher')).toBeUndefined();
  expect(getAgentDefinition('researcher').defaultInstructions).toContain(
    composeAgentInstructions('researcher'),
  );
  // A model without tools must not read of tools.
  expect(getAgentDefinition('image-reverse-prompt').defaultInstructions).not.toContain('workspace_');
  // A marker line misspelt so that the split misses it would stay in the text; so would an "only"
  // marker in the texts for direct calls, which are not split by kind.
  for (const { defaultInstructions } of AGENT_DEFINITIONS) expect(defaultInstructions).not.toMatch(/{{|<!--/);
});

test('a run reads of its own kind of project alone, and everything else is the same', () => {
  const read = (...kinds: RunKind[]) => getAgentInstructions('orchestrator', new Set(kinds));
  const film = read('general', 'plan');
  for (const kind of ['info-feed', 'tvc', 'viral-replicate', 'short-drama'] as const) {
    const heading = `# Project Type Adaptation — ${kind}`;
    expect(film).not.toContain(heading);
    expect(read(kind, 'plan')).toContain(heading);
  }
  expect(film).toContain('## 工作流程');
  // Buttons have the names that the user sees.
  expect(film).toContain('按“生成图片”');
  expect(getAgentInstructions('orchestrator', new Set(['general']), 'en')).toContain('Generate Audio');
  // Kinds add up in the set: 'series' brings in the multi-episode section while the project type
  // is still 'general'.
  expect(read('general', 'series')).toContain('多集项目核心边界');
  expect(film).not.toContain('云存储');
  // Text about a lack needs that lack in the set; a run that names none reads nothing of it.
  expect(read('general', 'no-storage')).toContain('云存储');
  // The writer of an article has nothing to commit.
  expect(getAgentInstructions('viral-writer', new Set(['general']))).not.toContain('commit_plan_artifact');
  expect(film).not.toMatch(/{{|<!--/);
});
