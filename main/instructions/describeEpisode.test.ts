/*
 * Pins down which episode ids are read out of a briefing, and how an episode's title shows in the
 * first line of its description.
 */
import { expect, test } from 'vitest';
import { describeEpisode, listMeantEpisodes } from '.';

// At most three characters may stand between ids of the episodeId line: in the second case five
// do, so ep-001 is left out.
test.each([
  ['episodeId: ep-002\n开头像 ep-001 那样', ['ep-002']],
  ['**episodeId**: `ep-002`（参考 ep-001 的开头）', ['ep-002']],
  ['- "episodeId"："ep-2"', ['ep-002']],
  ['episodeId: ep-001、ep-002\nep-003 不动', ['ep-001', 'ep-002']],
  ['改 episodes/ep-003/script.md 的结尾', ['ep-003']],
  ['episodeId: 当前分集。step-2 之后改短', []],
  ['第一集和第二集都改短', []],
])('%j is for %j', (briefing, episodes) => {
  expect(listMeantEpisodes(briefing)).toEqual(episodes);
});

test.each([
  ['搪瓷小锅 79元', 'episodeId: ep-001 (搪瓷小锅 79元)'],
  ['第01集', 'episodeId: ep-001'],
  ['EP01', 'episodeId: ep-001'],
  ['第01集 雨夜', 'episodeId: ep-001 (第01集 雨夜)'],
])('the episode %j begins with %j', (title, line) => {
  const episodes = [{ id: 'ep-001', title }] as never;
  expect(describeEpisode('ep-001', { episodes }).split('\n')[0]).toBe(line);
});
