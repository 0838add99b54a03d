// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { groupSkillsByPrefix, skillGroupLabel } from '../skills';
import { buildAttachmentBlock, parseAttachmentBlock, stripAttachmentBlock } from '../stores';
import { clipboardFiles, formatAttachmentSize, pastedImageFileName } from './attachments/attachments';
import { contextPercent, formatTokenCount } from './composer/contextUsage';

test('the list of attached files is read back from the text that was sent', () => {
  // The first name holds parentheses of its own, so a reader that took the first "(" as the start
  // of the kind would cut it short. The second file has no source label, which the line must then
  // leave out.
  const files = [
    { name: 'harbour (1).png', path: '/a/harbour (1).png', kind: 'image', sourceLabel: 'File library' },
    { name: 'plan.pdf', path: '/a/plan.pdf', kind: 'document' },
  ];
  // The block brings its own blank line, so it is joined to the text without a separator.
  const text = `Look at these${buildAttachmentBlock(files)}`;
  expect(text).toBe(
    [
      'Look at these\n\nAttached project files:',
      '1. harbour (1).png (image, source: File library)\n   path: /a/harbour (1).png',
      '2. plan.pdf (document)\n   path: /a/plan.pdf',
    ].join('\n'),
  );
  expect(parseAttachmentBlock(text)).toEqual(files);
  expect(stripAttachmentBlock(text)).toBe('Look at these');
  // No files give no block at all, and a numbered list without the heading line is not taken for
  // one.
  expect([buildAttachmentBlock([]), parseAttachmentBlock('1. a.png (image)\n   path: a.png')]).toEqual([
    '',
    [],
  ]);
});

test('sizes and shares', () => {
  expect([undefined, 1023, 1024, 1024 ** 2].map(formatAttachmentSize)).toEqual([
    '—',
    '1023 B',
    '1.0 KB',
    '1.0 MB',
  ]);
  expect([999, 1000, 12_345, 200_000].map(formatTokenCount)).toEqual(['~999', '~1K', '~12.3K', '~200K']);
  // The arrow passes the tokens alone; handing the function to map directly would add the index as
  // a second argument. 300,000 tokens stop at 100 percent.
  expect([1000, 300_000].map((tokens) => contextPercent(tokens))).toEqual([1, 100]);
  const time = new Date('2025-03-04T05:06:07.890Z');
  expect(pastedImageFileName('image/jpeg', time)).toBe('paste-2025-03-04T05-06-07-890Z.jpg');
  // A picture type without an ending of its own here gets .png.
  expect(pastedImageFileName('image/bmp', time)).toMatch(/\.png$/);
  // Without a given time two names made in direct succession must still differ, or two pictures
  // pasted together would share one.
  expect(pastedImageFileName('image/png')).not.toBe(pastedImageFileName('image/png'));
});

// Text beside the files is ignored when it is empty, a path or a list of their names. The third
// row parts its lines with a bare carriage return, writes the accent as a separate combining
// character and leaves out ".jpg". A sentence that merely ends in a file name is real text, so the
// files give way to it.
test.each([
  ['', true],
  ['/home/lin/a.png', true],
  ['a.png\rCafe\u0301', true],
  ['What stands in a.png', false],
])('pasted files count beside the text %j: %s', (text, count) => {
  const files = ['a.png', 'Café.jpg'].map((name) => new File([], name));
  const items = files.map((file) => ({ kind: 'file', getAsFile: () => file }) as unknown as DataTransferItem);
  const html = { kind: 'string', type: 'text/html' } as DataTransferItem;
  expect(clipboardFiles([html, ...items], text)).toEqual(count ? files : []);
});

test('skills stand by their folders', () => {
  const skill = (id: string, name = id) => ({ id, name, description: '', icon: '', color: '' });
  // Neither folders nor ids are in order here, so the expected lists also show the sorting.
  const skills = [skill('film/b'), skill('zoom'), skill('film', 'Films'), skill('film/a'), skill('Art/x')];
  const { ungrouped, groups } = groupSkillsByPrefix(skills);
  // "film" stays ungrouped although it shares its name with a folder; it lends that folder its
  // label, "Films". "Art" has no such skill and is labelled by its key.
  expect(ungrouped.map(({ id }) => id)).toEqual(['film', 'zoom']);
  expect(
    groups.map(({ key, skills: all }) => [skillGroupLabel(key, skills), all.map(({ id }) => id)]),
  ).toEqual([
    ['Art', ['Art/x']],
    ['Films', ['film/a', 'film/b']],
  ]);
});
