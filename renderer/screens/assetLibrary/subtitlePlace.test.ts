/*
 * Checks where subtitles go for files of a project and of an episode.
 */
import { expect, test } from 'vitest';
import { subtitlePlace } from './subtitlePlace';

// Only the last extension goes, as "clip.final.mp4" shows. The Windows path comes back with
// forward slashes, and its outer "assets" folder is left alone.
test.each([
  ['/films/p1/assets/audio/voice.mp3', '/films/p1/assets/documents/voice.srt'],
  ['/films/p1/assets/videos/clip.final.mp4', '/films/p1/assets/documents/clip.final.srt'],
  ['/films/p1/assets/loose.wav', '/films/p1/assets/documents/loose.srt'],
  ['/films/p1/episodes/ep-002/assets/a.wav', '/films/p1/episodes/ep-002/assets/documents/a.srt'],
  ['D:\\assets\\p1\\assets\\audio\\a.m4a', 'D:/assets/p1/assets/documents/a.srt'],
])('the subtitles of %s are %s', (path, expected) => {
  expect(subtitlePlace('p1', { path }).path).toBe(expected);
});
