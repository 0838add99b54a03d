// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { toolSentence } from './toolSentence';

// The address carries a second one in its query, and just the host with its port may be told. The
// articles cover a draft, which is what a missing mode means, and a platform without a known name,
// which is told by its id.
test.each([
  ['navigate', { url: 'https://mail.example.com:8443/in?box=https://bank.example' }, 'mail.example.com:8443'],
  [
    'publish_article',
    { targets: ['zhihu'], article: { title: '夜里的港口' } },
    '“夜里的港口” as a draft on Zhihu',
  ],
  [
    'publish_article',
    { targets: ['bilibili', 'elsewhere'], mode: 'direct', article: { title: '夜里的港口' } },
    '“夜里的港口” on Bilibili and elsewhere, where everybody can read it',
  ],
])('the user reads what %s will do in his browser', (tool, args, told) => {
  // The prefix stands for the server, so the tool has to be found by the end of its name.
  const sentence = toolSentence(`mcp_browser-control_${tool}`, JSON.stringify(args));
  expect(sentence).toContain(told);
  expect(sentence).not.toContain('bank.example');
});

// One case has a single input and the other a list; in both the folders are left out of the
// sentence.
test('each piece of work on media is told with its files', () => {
  const still = {
    action: 'thumbnail',
    inputPath: 'exports/final.mp4',
    outputPath: 'assets/images/still-1.jpg',
  };
  expect(toolSentence('ffmpeg', JSON.stringify(still))).toBe('Take a still: final.mp4 → still-1.jpg.');
  const joined = { action: 'concat', inputPaths: ['a/1.mp3', 'a/2.mp3'], outputPath: 'b/all.mp3' };
  expect(toolSentence('ffmpeg', JSON.stringify(joined))).toBe('Join: 1.mp3, 2.mp3 → all.mp3.');
});
