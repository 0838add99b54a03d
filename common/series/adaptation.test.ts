/*
 * Checks that research text yields a proposal only from exactly one valid block of that name, and
 * that an override is held to the same rules once merged. The helpers wrap one complete proposal
 * with the given changes, so a case shows only what it alters.
 */
import { expect, test } from 'vitest';
import { type AdaptationProposal, applyAdaptationOverride, parseAdaptationProposal } from './adaptation';

const proposal: AdaptationProposal = {
  episodeCount: 8,
  genrePlaybookId: 'revenge',
  cutSummary: '删去支线',
  conflicts: [{ field: 'episodeCount', current: '12', recommended: '8' }],
  sourceKind: 'novel',
  hasMaterialChanges: true,
};
const fence = (body: string, name = 'adaptation-proposal') => `\`\`\`${name}\n${body}\n\`\`\`\n`;
const block = (changes: object = {}) => fence(JSON.stringify({ ...proposal, ...changes }, null, 2));

test('the proposal is the one block of its name, wherever it stands', () => {
  // The replacement hits only the first match, the name of the fence: a space before it and a
  // capital letter must not hide the block.
  const research = `# 调研\n\n${fence('{}', 'json')}\n${block().replace('adaptation-', ' Adaptation-')}\n结论。`;
  expect(parseAdaptationProposal(research)).toEqual(proposal);
});

// Unknown keys are refused at both levels, in the proposal and inside a conflict. A custom genre
// of two spaces passes the minimum length of one and fails only where it is trimmed.
test.each([
  ['# 调研', '(found 0)'],
  [block() + block(), '(found 2)'],
  [fence('\n'), 'fence body is missing'],
  [fence('{ "episodeCount": 8,'), 'fence is not valid JSON: '],
  [block({ mood: 'dark' }), 'mood'],
  [block({ episodeCount: 25 }), 'episodeCount'],
  [block({ conflicts: [{ ...proposal.conflicts[0], why: '' }] }), 'why'],
  [block({ genrePlaybookId: 'custom' }), 'customGenre is required when genrePlaybookId is custom'],
  [block({ genrePlaybookId: 'custom', customGenre: '  ' }), 'customGenre is required'],
])('%j is refused', (research, reason) => {
  expect(() => parseAdaptationProposal(research)).toThrow(reason);
});

test('an override replaces only what it names', () => {
  expect(applyAdaptationOverride(proposal)).toEqual(proposal);
  expect(applyAdaptationOverride(proposal, { episodeCount: 6 })).toEqual({ ...proposal, episodeCount: 6 });
  // This override is valid alone and fails after merging, since neither side names the genre.
  expect(() => applyAdaptationOverride(proposal, { genrePlaybookId: 'custom' })).toThrow('customGenre');
});
