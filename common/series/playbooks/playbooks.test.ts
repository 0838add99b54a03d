/*
 * Checks the table of genre playbooks: its contents agree with each other, the JSON copies in the
 * skill folder match it, and lookup, labelling and validation refuse bad input. The table is the
 * source throughout: the copies are written from it, and the refusal cases take its palace entry
 * and spoil one field at a time.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  GENRE_PLAYBOOK_IDS,
  GENRE_PLAYBOOKS,
  getGenrePlaybook,
  resolveGenreLabel,
  validateGenrePlaybook,
} from '.';

test('every playbook divides an episode whole and speaks for its own genre', () => {
  const playbooks = Object.values(GENRE_PLAYBOOKS);
  expect(playbooks).toHaveLength(15);
  for (const { id, beat_template } of playbooks) {
    // Close to 1, not equal: decimal shares rarely add up exactly in floating point.
    expect(
      beat_template.reduce((sum, beat) => sum + beat.ratio, 0),
      id,
    ).toBeCloseTo(1);
  }
  const texts = playbooks.flatMap((playbook) => [
    playbook.logline_guidance,
    ...playbook.consistency_anchors,
    ...playbook.review_focus,
  ]);
  // The set drops repeats, so a text copied from one genre to another brings the count below 120.
  expect(new Set(texts).size).toBe(15 * 8);
  expect(GENRE_PLAYBOOK_IDS.slice(0, 2)).toEqual(['urban-romance', 'ceo-romance']);
});

test('agents read the same playbooks in their skill', async () => {
  // Made from the table here: "npx vitest run -u" on this file writes them anew.
  const folder = join(
    import.meta.dirname,
    '../../../resources/skills/short-drama-skill/references/genre-playbooks',
  );
  for (const [id, playbook] of Object.entries(GENRE_PLAYBOOKS)) {
    const text = `${JSON.stringify(playbook, null, 2)}\n`;
    await expect(text).toMatchFileSnapshot(join(folder, `${id}.json`));
  }
  // The snapshots cover only ids in the table; this also finds a file whose playbook is gone.
  expect(readdirSync(folder).sort()).toEqual(GENRE_PLAYBOOK_IDS.map((id) => `${id}.json`).sort());
});

test('ids and labels', () => {
  // Plain objects inherit "constructor", so a bare index lookup would return something here.
  expect(() => getGenrePlaybook('constructor')).toThrow('Unknown genre playbook: constructor');
  expect(resolveGenreLabel('revenge')).toBe('复仇爽剧');
  expect(resolveGenreLabel('western')).toBeUndefined();
  expect(resolveGenreLabel('custom', ' 武侠 ')).toBe('武侠');
  expect(() => resolveGenreLabel('custom', '  ')).toThrow('SHORT_DRAMA_CUSTOM_GENRE_REQUIRED');
});

test.each([
  [{ aspect_ratio_default: '16:9' }, 'Genre playbook palace must default to 9:16'],
  [{ id: 'x' }, 'Genre playbook id mismatch: expected palace, got x'],
  [{ dialogue_rules: undefined }, 'Genre playbook palace missing dialogue_rules.max_chars_per_line'],
  [{ storyboard_density: { shots_per_60s: [1, 2, 3] } }, 'invalid storyboard_density.shots_per_60s'],
  [
    { character_count_recommendation: { min: 3, max: 2, leads: 1 } },
    'invalid character_count_recommendation',
  ],
])('a playbook with %j is refused', (change, message) => {
  // The spread is shallow: a changed record replaces the whole old one.
  expect(() => validateGenrePlaybook('palace', { ...getGenrePlaybook('palace'), ...change })).toThrow(
    message,
  );
});
