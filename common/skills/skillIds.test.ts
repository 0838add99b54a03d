/*
 * Checks how old names, paths and installed skills decide which skill id is used.
 */
import { expect, test } from 'vitest';
import { normalizeSkillGetId, resolveAvailableSkillId, resolveSkillId } from '.';

test('skills are found under their older names', () => {
  // Aliases are matched by exact case, and `constructor` must not find a property that every
  // object inherits.
  expect(['zeravurarus_skill', 'ffmpeg', 'FFMPEG', 'researcher', 'constructor'].map(resolveSkillId)).toEqual([
    'video-editing',
    'ffmpeg-skill',
    'FFMPEG',
    'researcher',
    'constructor',
  ]);
  // The fallback serves only while the asked id itself is not installed.
  expect(resolveAvailableSkillId('zeravurarus', ['video-editing'])).toBe('video-editing');
  expect(resolveAvailableSkillId('zeravurarus', ['video-editing', 'zeravurarus'])).toBe('zeravurarus');
  expect(resolveAvailableSkillId('ffmpeg', ['ffmpeg', 'ffmpeg-skill'])).toBe('ffmpeg');
  expect(['/zeravurarus/ZeravUrarus_Skill', ' ffmpeg_skill', 'zeravurarus'].map(normalizeSkillGetId)).toEqual(
    ['zeravurarus-skill', 'ffmpeg-skill', 'zeravurarus'],
  );
});
