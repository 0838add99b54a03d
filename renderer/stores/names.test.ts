// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { ProjectType } from '../../common/project';
import {
  anchorUrlToAsset,
  defaultPickerFilter,
  extractMentions,
  formatDocumentTime,
  formatElapsed,
  formatFileSize,
  formatProjectDate,
  getDocumentDisplayName,
  getMentionQueryAtCaret,
  getProjectTypeLabelKey,
  isGifUrl,
  objectStorageSnapshotUrl,
  prependAgentMention,
  readFrontmatterTitle,
  resolvePickerFilter,
  sortExports,
  splitMentionSegments,
  visiblePickerFilters,
} from '.';

/**
 * Knows a single label and gives any other key back unchanged, which stands for a missing
 * translation.
 */
const translate = (key: string) => (key === 'documents.artifact.script' ? 'Script' : key);

// A known label wins over the title inside an episode folder, where the number stays:
// `SCRIPT-2.md` becomes `Script-2`. In `notes` the title wins, and a blank one falls back to the
// file name. `constructor` is there because plain objects inherit a member of that name, which a
// lookup must not take for a label.
test.each([
  ['script.md', undefined, 'Script'],
  ['episodes\\ep-001\\SCRIPT-2.md', 'Own title', 'Script-2'],
  ['notes/script.md', 'Own title', 'Own title'],
  ['notes/script.MD', ' ', 'script'],
  ['research.md', undefined, 'research'], // its label is not in this table of texts
  ['constructor.md', undefined, 'constructor'],
])('the document %s with the title %s is called %s', (relativePath, frontmatterTitle, name) => {
  expect(getDocumentDisplayName({ relativePath, frontmatterTitle, translate })).toBe(name);
});

// The block must open the text and be closed. An empty first title counts as none, even if another
// follows, and a number is read as text. In the last row 8192 letters stand before the closing
// line, and no title is found.
test.each([
  ['---\r\nstage: a\r\ntitle: "A \\"b\\""\r\n---\r\n', 'A "b"'],
  ["---\n# title: no\ntitle: 'T: 1'\n---", 'T: 1'],
  ['---\ntitle:\ntitle: late\n---', undefined],
  ['---\ntitle: 2024\n---', '2024'],
  ['---\ntitle: "2024"\n---', '2024'],
  ['---\ntitle: "[草稿]"\n---', '[草稿]'],
  ['text\n---\ntitle: x\n---', undefined],
  ['---\r\ntitle: Windows\r\nstage: script\r\n---\r\n', 'Windows'],
  [`---\ntitle: x\n${'a'.repeat(8192)}\n---`, undefined],
])('the title of %j', (text, title) => {
  expect(readFrontmatterTitle(text)).toBe(title);
});

test('mentions are found anywhere, but typed only where no address stands', () => {
  expect(splitMentionSegments('hi @viral-writer!')).toEqual([
    { type: 'text', value: 'hi ' },
    { type: 'mention', value: '@viral-writer', agentId: 'viral-writer' },
    { type: 'text', value: '!' },
  ]);
  expect(extractMentions('mail@x @b @x @1')).toEqual(['x', 'b']);
  const query = (text: string) => getMentionQueryAtCaret(text, text.length);
  // An empty text means that a mention has just begun, undefined that there is none at the caret.
  // A Chinese character may stand right before the sign, a Latin letter may not.
  expect(['hello @vi', '你好@vi', '请@编导', 'hello @', '@', 'mail@x', 'a @b c'].map(query)).toEqual([
    'vi',
    'vi',
    '编导',
    '',
    '',
    undefined,
    undefined,
  ]);
  // A mention that already leads the text is not doubled, and `orchestrator` gets none.
  expect(prependAgentMention('@a hi', 'a')).toBe('@a hi');
  expect(prependAgentMention('hi', 'orchestrator')).toBe('hi');
  expect(prependAgentMention('hi', 'a')).toBe('@a hi');
});

test.each([
  [undefined, 'createProject.types.general'],
  ['short_drama', 'createProject.types.shortDrama'], // as older projects have it
  ['hologram', undefined],
])('a project of the type %s is called %s', (type, key) => {
  expect(getProjectTypeLabelKey(type as ProjectType)).toBe(key);
});

test('dates are told by the calendar, not by the clock', () => {
  // Half past midnight on 5 March 2026, as months count from 0. The day before at 23:05 is just 85
  // minutes ago and still `yesterday`, while 23:05 of the same day lies ahead and is `today`.
  const now = new Date(2026, 2, 5, 0, 30);
  const day = (offset: number) => new Date(2026, 2, 5 + offset, 23, 5).toISOString();
  // Six days back is still counted in days, seven back gives the date. A day to come gives its
  // date as well, and another year is named.
  const labels = [0, -1, -6, -7, 1, -400].map((offset) => formatProjectDate(day(offset), 'en', now));
  expect(labels).toEqual(['today', 'yesterday', '6 days ago', 'Feb 26', 'Mar 6', 'Jan 29, 2025']);
  expect(formatProjectDate('?', 'zh', now)).toBe('');
  expect([0, -1, -4].map((offset) => formatDocumentTime(day(offset), now, 'zh'))).toEqual([
    '今天 23:05',
    '昨天 23:05',
    '周日 23:05',
  ]);
  expect(formatDocumentTime(day(-1), now, 'en')).toBe('yesterday 23:05');
  // 3,725 seconds are 1 hour, 2 minutes and 5 seconds. The units after the first are padded to two
  // digits, and a negative time counts as 0.
  const elapsed = (language: 'en' | 'zh') =>
    [3_725_000, 309_000, -1].map((time) => formatElapsed(time, language));
  expect(elapsed('en')).toEqual(['1h02m05s', '5m09s', '0s']);
  expect(elapsed('zh')).toEqual(['1时02分05秒', '5分09秒', '0秒']);
});

test('the tabs of the asset picker', () => {
  const tabs = (...how: Parameters<typeof visiblePickerFilters>) =>
    visiblePickerFilters(...how).map(({ value }) => value);
  // The tabs keep their own order, not that of the kinds asked for.
  expect(tabs(['audio', 'image'], true)).toEqual(['image', 'anchors', 'audio']);
  expect(tabs()).toEqual(['all', 'image', 'audio', 'video', 'documents', 'exports']);
  expect([defaultPickerFilter(['image', 'exports']), defaultPickerFilter(['image', 'audio'])]).toEqual([
    'image',
    'all',
  ]);
  // A filter that the allowed kinds do not offer gives way to one they do.
  expect(resolvePickerFilter('all', ['video'])).toBe('video');
});

test('assets', () => {
  // The unit changes at 1024 exactly. GB is the largest, so one and a half times 1024 GB reads
  // 1536.0 GB.
  expect([0, 1023, 1024, 1536, 1024 ** 2 * 2, 1024 ** 4 * 1.5].map(formatFileSize)).toEqual([
    '0 B',
    '1023 B',
    '1.0 KB',
    '1.5 KB',
    '2.0 MB',
    '1536.0 GB',
  ]);
  const entries = [
    { name: 'b.mp4', updatedAt: '2026-02' },
    { name: 'a.mp4', updatedAt: '2026-03' },
    { name: 'final.MOV', updatedAt: '2026-01' },
  ];
  // `final.MOV` leads although it is the oldest; the others go from newest to oldest.
  expect(sortExports(entries).map(({ name }) => name)).toEqual(['final.MOV', 'a.mp4', 'b.mp4']);
  // Both the project and the file name are decoded before use, so `p%201` matches the project `p
  // 1`.
  expect(anchorUrlToAsset('p 1', 'asset://p%201/anchors/%E6%98%A5.png', 'x')).toMatchObject({
    name: '春.png',
    path: '/projects/p 1/assets/anchors/春.png',
  });
  expect(anchorUrlToAsset('p', 'asset://q/anchors/a.png', 'x')).toBeUndefined();
  // A lone percent sign cannot be decoded; the answer is undefined and not a throw.
  expect(anchorUrlToAsset('p', 'asset://p/%', 'x')).toBeUndefined();
});

test('addresses of moving pictures', () => {
  // The ending counts in the path, not in the query.
  expect(isGifUrl('https://a.example/x.png?n=.gif')).toBe(false);
  expect(isGifUrl('x.GIF')).toBe(true);
  const video = 'https://media.oss-cn.aliyuncs.com/a/B.MP4';
  expect(objectStorageSnapshotUrl(video, 'p')).toBe(`${video}?x-oss-process=p`);
  // No snapshot for an address that already has a query, a host that merely contains the storage
  // domain, another file ending, or a bare file name.
  for (const other of [
    `${video}?Signature=s`,
    'https://aliyuncs.com.example/a.mp4',
    `${video}.txt`,
    'a.mp4',
  ]) {
    expect(objectStorageSnapshotUrl(other)).toBeUndefined();
  }
});
