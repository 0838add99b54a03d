/*
 * Checks the rules of `reviewContinuity` against a small series that has no findings. A test case
 * changes one part of the episode or the series, and `review` flattens the resulting issues into
 * lines of text. The lines are compared as whole arrays, so the order of the findings and their
 * Chinese wording are part of what is tested.
 */
import { expect, test } from 'vitest';
import { buildEpisodeSummary, buildSeriesLocation, normalizeCharacter } from '../../common/series';
import { type ReviewedEpisode, type ReviewedSeries, reviewContinuity } from './reviewContinuity';

/**
 * Satisfies each character rule: voice and anchor are ready, there is a fixed trait, and the id
 * occurs in the script of the episode below.
 */
const lin = normalizeCharacter({
  id: 'char-林晨',
  name: '林晨',
  fixedTraits: ['短发'],
  anchorStatus: 'ready',
  voiceStatus: 'ready',
  referenceAudioUrl: 'asset://p/audio/characters/a.mp3',
});
/**
 * No times are given, yet the location has a first variant. Marking it ready keeps the anchor rule
 * quiet.
 */
const roof = buildSeriesLocation('loc-a天台', '天台', undefined, 'now');
roof.timeVariants[0]!.anchorStatus = 'ready';

const episode: ReviewedEpisode = {
  ...buildEpisodeSummary(1, 'short-drama', undefined, 'now'),
  logline: '归来',
  cliffhanger: '门开了',
  script: '# EP01\nchar-林晨 走上 loc-a天台',
  storyboard: '# Storyboard — EP01\n雨夜',
  prompts: '参考 asset://p/anchors/characters/a.jpg',
};

/** The findings of a series that is sound but for the given changes, as "category: message". */
function review(changes: Partial<ReviewedEpisode> = {}, series: Partial<ReviewedSeries> = {}): string[] {
  // `series` is spread last in the call below, so a test can replace a whole list, whereas
  // `changes` touches single fields of the one episode.
  const sound = { characters: [lin], locations: [roof], unresolvedThreads: [] };
  const episodes = [{ ...episode, ...changes }];
  return reviewContinuity({ ...sound, episodes, ...series }).map(
    ({ severity, category, episodeId = '', message }) => `${severity} ${category} ${episodeId}: ${message}`,
  );
}

/**
 * Ten rows of four cells count as ten dialogue lines. The storyboard then needs floor(10 * 0.3) =
 * 3 marks, so two of them bring a warning and three pass.
 */
const table = '| a | b | c | d |\n'.repeat(10);

// The first case proves that the unchanged series is clear of findings, on which the others rest.
// With the title ' ' the message about the status falls back to the id.
test.each<[Partial<ReviewedEpisode>, string[]]>([
  [{}, []],
  [
    { title: ' ', status: 'failed' },
    ['warning plot ep-001: ep-001 缺少标题', 'error plot ep-001: ep-001 当前状态为 failed'],
  ],
  [{ prompts: '' }, ['warning prompt ep-001: ep-001 缺少 assets-prompts.md']],
  [
    { script: '# EP01\n\n', storyboard: '# Storyboard — EP01\n\n', prompts: '# Assets Prompts — EP01\n\n' },
    [
      'warning plot ep-001: ep-001 缺少 script.md',
      'warning plot ep-001: ep-001 缺少 storyboard.md',
      'warning prompt ep-001: ep-001 缺少 assets-prompts.md',
      'warning plot : 角色 林晨 已建锚点但未在任何分集脚本中引用',
      'warning plot : 场景 天台 未在任何分集脚本中引用',
    ],
  ],
  [
    { script: `${episode.script}\n${table}`, storyboard: 'Dialogue, dialogue' },
    ['warning dialogue ep-001: ep-001 台词覆盖不足（脚本台词 10 行，分镜 dialogue 标记 2 处）'],
  ],
  [{ script: `${episode.script}\n${table}`, storyboard: 'dialogue DIALOGUE dialogue' }, []],
  [
    { storyboard: 'char-lin，CHAR-LIN-近景走进 loc-attic' },
    [
      'error character ep-001: ep-001 分镜引用了不存在的角色 char-lin',
      'error location ep-001: ep-001 分镜引用了不存在的场景 loc-attic',
    ],
  ],
  [{ storyboard: 'char-林晨 在 loc-a天台' }, []],
  [
    { prompts: 'a sad man' },
    [
      'warning prompt ep-001: ep-001 提示词缺少 identity anchor（asset://）',
      'warning prompt ep-001: ep-001 提示词包含情绪词，但缺少可视化动作/表情描写',
    ],
  ],
  [{ prompts: 'asset://a sad man, wet eyes' }, []],
])('an episode with %j', (changes, findings) => {
  expect(review(changes)).toEqual(findings);
});

// The narrator has no anchor finding because system characters are exempt from that rule. Of the
// threads, ' ' trims to an empty text, which every script contains, and 'ep01' is found in the
// heading '# EP01' since case is ignored; only the letter is left to report.
test('the cast and what the scripts leave out', () => {
  const narrator = normalizeCharacter({ id: 'char-narrator', name: '旁白' });
  const extra = { ...lin, id: 'char-extra', name: '路人' };
  const night = buildSeriesLocation('loc-a天台', '天台', ['night'], 'now');
  const unresolvedThreads = [' 那封信 ', ' ', 'ep01'];
  expect(review({}, { characters: [narrator, extra], locations: [night], unresolvedThreads })).toEqual([
    'warning dialogue : 角色 旁白 缺少参考音频（声音克隆）',
    'warning prompt : 角色 旁白 缺少 fixedTraits',
    'warning location : 场景 天台 的 night 变体缺少锚点图',
    'warning plot : 角色 路人 已建锚点但未在任何分集脚本中引用',
    'warning plot : 长线伏笔未在分集脚本中体现：那封信',
  ]);
});
