// @vitest-environment happy-dom
import { undoCommand } from '@milkdown/kit/plugin/history';
import {
  liftListItemCommand,
  selectTextNearPosCommand,
  sinkListItemCommand,
  splitListItemCommand,
  toggleStrongCommand,
} from '@milkdown/kit/preset/commonmark';
import { insertTableCommand } from '@milkdown/kit/preset/gfm';
import { TextSelection } from '@milkdown/kit/prose/state';
import { EditorView } from '@milkdown/kit/prose/view';
import { act } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { createRichMarkdownEditor, type RichMarkdownEditor } from './createRichMarkdownEditor';
import { flattenPastedTables } from './flattenPastedTables';
import type { MarkdownEditorProps } from './MarkdownEditor';
import RichMarkdownEditorInner from './RichMarkdownEditorInner';

let editor: RichMarkdownEditor | undefined;
// Some tests open no editor of this kind, hence the question mark, and clearing the variable keeps
// a later one from destroying the same editor twice. Waiting matters because tests look up
// ".ProseMirror" in the whole document and would find one left over first.
afterEach(async () => {
  await editor?.destroy();
  editor = undefined;
});

async function open(content: string) {
  const heard: string[] = [];
  const root = document.body.appendChild(document.createElement('div'));
  const onChange = (markdown: string) => heard.push(markdown);
  editor = await createRichMarkdownEditor({
    root,
    content,
    onChange,
    enableFrontmatter: true,
    readOnly: false,
    onStateChange: () => {},
  });
  return { editor, heard };
}

test('the page’s own texts are not reported back, and the next edit always is', async () => {
  const { editor, heard } = await open('one\n');
  editor.setMarkdown('two\n');
  // The same document in other words: the editor has nothing to replace.
  editor.setMarkdown('two\n\n');
  expect(heard).toEqual([]);
  // One insert has to give exactly one report although the setMarkdown just before it had no
  // effect: holding back a report must be tied to the call itself, not to the next change that
  // comes along.
  editor.insertMarkdown('**three** ');
  expect(heard).toHaveLength(1);
  expect(heard[0]).toContain('**three**');
  expect(editor.getMarkdown()).toBe(heard[0]);
});

test('header, alternative texts and empty cells come back as they were', async () => {
  const source =
    '---\ntitle: "a: b"\n---\n\n![灯塔](asset://p1/images/a.png)\n\n| a | b |\n| - | - |\n| 1 |   |\n\nEnd\n';
  const { editor, heard } = await open('x');
  editor.setMarkdown(source);
  editor.insertMarkdown('New');
  // Only the part before "End" is compared, since the inserted word may stand next to it. Quotes
  // in the header, the image's alternative text and the empty cell in the last row must match
  // letter by letter.
  expect(
    heard
      .at(-1)
      ?.replace('New', '')
      .replace(/\n{3,}/g, '\n\n'),
  ).toContain(source.slice(0, -4));
});

test('what others change in the file takes back nothing of what the user can undo', async () => {
  const { editor, heard } = await open('# Fog\n\nEnd\n');
  editor.insertMarkdown('Typed');
  // The new text is built from what the editor last reported, so it still holds "Typed" and
  // differs in the last line alone. Undo then has to take out "Typed" and keep "The end", which
  // works only if setMarkdown leaves no undo step of its own.
  editor.setMarkdown(heard[0]!.replace('End', 'The end'));
  editor.run(undoCommand.key);
  expect(heard.at(-1)).toBe('# Fog\n\nThe end\n');
});

test('what others change in several cells of a table leaves the others there', async () => {
  const { editor } = await open('| a | b |\n| - | - |\n| 1 | 2 |\n| 3 | 4 |\n\nEnd\n');
  // The two changes lie in the header row and the last row, with 1 and 2 unchanged between them.
  // Replacing everything from the first difference to the last as plain text could merge or drop
  // cells, so all six are checked in order.
  editor.setMarkdown('| a | b! |\n| - | - |\n| 1 | 2 |\n| 3! | 4 |\n\nEnd\n');
  const cells = document.querySelectorAll('.ProseMirror :is(th, td)');
  expect([...cells].map((cell) => cell.textContent)).toEqual(['a', 'b!', '1', '2', '3!', '4']);
});

test('a document with only a header has a line to write in', async () => {
  const header = '---\nstage: script\n---\n\n';
  const { editor, heard } = await open(header);
  expect(document.querySelectorAll('.ProseMirror > p')).toHaveLength(1);
  // Undo right after opening must find nothing: the empty paragraph is there for the caret only,
  // so it is neither an undo step, nor reported, nor written into the text.
  editor.run(undoCommand.key);
  expect([heard, editor.getMarkdown()]).toEqual([[], header]);
});

test('the Tab key leads from the text out of the editor, not into its header', async () => {
  await open('---\nstage: script\n---\n\nFog\n');
  const text = document.querySelector<HTMLElement>('.ProseMirror')!;
  text.focus();
  // A key event made by a script moves no focus by itself, so where the focus ends up is the work
  // of the editor's own key handling.
  text.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true }));
  expect(document.activeElement).toBe(text.nextElementSibling);
});

test('a table that is added behind a text takes the caret', async () => {
  const { editor, heard } = await open('');
  editor.insertMarkdown('Fog');
  editor.run(insertTableCommand.key, { row: 2, col: 1 });
  // insertMarkdown writes at the caret, so this call has to come between the two: it leads the
  // caret into the first cell of the table, where "Shot" is then expected.
  editor.enterNewTable();
  editor.insertMarkdown('Shot');
  expect(heard.at(-1)).toContain('Fog\n\n| Shot |');
});

test('what is inserted never replaces what is selected', async () => {
  const { editor, heard } = await open('Fog\n');
  // The selection is made through the editor's own key handling, so that its state and not just
  // the page has everything selected when the image comes in.
  const selectAll = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true });
  document.querySelector('.ProseMirror')!.dispatchEvent(selectAll);
  editor.insertMarkdown('![a](a.png)');
  expect(heard.at(-1)).toBe('Fog\n\n![a](a.png)\n');
});

test.each([
  '**重点：**内容，先 3~5 秒，再 10~15 秒',
  '#旅行 图_1 [场景] 3*4',
  '| a | b |\n| - | - |\n| 1 | 雾<br>海 |',
  '他说~~「走」~~，**（笑）**走了 **![a](a.png)**',
  '#\n\n- ![a](a.png)\n- - b',
  '- a\n\n  -\n  - b',
  // Only the last one is a size.
  '![2024](a.png)\n\n![3](a.png)\n\n![1.50](a.png)',
])('%s is written as it was read', async (markdown) => {
  // The text starts empty, so the last report holds nothing but the inserted Markdown. Only blank
  // space around it is trimmed; an added escape or a changed sign within it fails the test.
  const { editor, heard } = await open('');
  editor.insertMarkdown(markdown);
  expect(heard.at(-1)?.trim()).toBe(markdown);
});

test('blank space at the start of bold text stands before its stars', async () => {
  const { editor, heard } = await open('　　灯塔亮了。\n');
  const selectAll = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true });
  document.querySelector('.ProseMirror')!.dispatchEvent(selectAll);
  editor.run(toggleStrongCommand.key);
  // Stars followed by blank space, wide spaces included, do not open bold text in Markdown.
  // Written inside the stars, the two spaces would turn them into plain characters at the next
  // reading.
  expect(heard.at(-1)).toBe('　　**灯塔亮了。**\n');
});

test('HTML stays as it is when the whole text becomes bold', async () => {
  const { editor, heard } = await open('Fog\n\n<div>\n*a*\n</div>\n');
  const selectAll = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true });
  document.querySelector('.ProseMirror')!.dispatchEvent(selectAll);
  editor.run(toggleStrongCommand.key);
  // The selection covers the HTML too, but stars around it would make it other HTML or plain text,
  // so only the paragraph gets them.
  expect(heard.at(-1)).toBe('**Fog**\n\n<div>\n*a*\n</div>\n');
});

test('a change in a long table leaves its other rows as the file has them', async () => {
  const rows = Array.from({ length: 30 }, (_, index) => `|${index}| a\\|b_c |`).join('\n');
  const { editor, heard } = await open(`|n|t|\n|-|-|\n${rows}\n\nEnd\n`);
  for (const word of ['one', 'two']) {
    // The editor is given its own text back before each word. The second round thus starts from a
    // text that already holds an edit, and the 30 rows, with their missing blanks and their
    // escaped bar, must outlast that as well.
    editor.setMarkdown(editor.getMarkdown());
    editor.insertMarkdown(word);
  }
  expect(heard.at(-1)).toContain(rows);
});

test.each<[string, (number: number) => string, string]>([
  ['have the same sign', () => '- __fog__\n  - sea', '-'],
  ['have the same number', () => '1. __fog__\n   - sea', '1.'],
  ['are counted', (number) => `${number}. __fog__\n${number < 10 ? '' : ' '}   - sea`, '6.'],
  ['have a bracket', () => '1) __fog__\n   - sea', '1)'],
  ['have another sign than those within', () => '* __fog__\n  - sea', '*'],
  ['stand further in', () => '  - __fog__\n    - sea', '  -'],
])(
  'a new point in a long list leaves the others as the file has them where they %s',
  async (_, point, fresh) => {
    // One more point than is opened: 30 go into the editor, and splitting makes 31. Where points
    // are counted, the old sixth to thirtieth have to come back as 7 to 31, which the longer array
    // already holds. From 10 on the number is one digit wider, so the inner list needs one more
    // blank before it.
    const points = Array.from({ length: 31 }, (_, index) => point(index + 1));
    const { editor, heard } = await open(`${points.slice(0, 30).join('\n')}\n\nEnd\n`);
    // Positions count each letter and each start or end of a node. The outer point, its paragraph,
    // the inner list, its point and that one's paragraph give ten, "fog" and "sea" six more.
    const pointSize = 16;
    // The first text starts at 3, behind the starts of list, point and paragraph. So 3 + 5 * 16 =
    // 83 is the start of the sixth "fog", and splitting there leaves an empty point in front of
    // it.
    editor.run(selectTextNearPosCommand.key, { pos: 3 + 5 * pointSize });
    editor.run(splitListItemCommand.key);
    expect(heard).toEqual([`${points.with(5, fresh).join('\n')}\n\nEnd\n`]);
  },
);

test.each<[string, string, string, (editor: RichMarkdownEditor) => void, string]>([
  [
    'has no more than a few points left',
    '- 3*4',
    '- 1\\. sea',
    ({ run }) => run(sinkListItemCommand.key),
    '  - 3*4',
  ],
  [
    'has open code in a point',
    '- fog',
    '- ```\n  sea',
    ({ insertMarkdown }) => insertMarkdown('**a**'),
    '- **a**\n\n  fog',
  ],
  [
    'gets code behind a number that the editor would write longer',
    '1. fog',
    '1. sea',
    ({ insertMarkdown }) => insertMarkdown('```\na\n```'),
    '1. ```\n   a\n   ```\n   fog',
  ],
  ['is broken in two', '-  3*4', '-  sea', ({ run }) => run(liftListItemCommand.key), '\n3*4\n'],
])('a list that %s keeps its other lines', async (_, point, other, change, changed) => {
  // The sixteenth point is the odd one and stands behind the thirteenth, which is changed. It
  // therefore shifts no position before it, and shows whether lines after the change are kept as
  // they were read.
  const points = Array.from({ length: 20 }, () => point).with(15, other);
  const { editor, heard } = await open(`${points.join('\n')}\n`);
  // Three letters plus the start and end of a point and of its paragraph. 3 + 12 * 7 = 87 is then
  // the start of the thirteenth point's text. A case whose points had longer words would need
  // another size.
  const pointSize = 7;
  editor.run(selectTextNearPosCommand.key, { pos: 3 + 12 * pointSize });
  change(editor);
  expect(heard).toEqual([`${points.with(12, changed).join('\n')}\n`]);
  // Undo must bring back the text of the file itself, not the editor's own way of writing the same
  // list.
  editor.run(undoCommand.key);
  expect(heard.at(-1)).toBe(`${points.join('\n')}\n`);
});

/** Behind the first place where these words stand, letter by letter. */
function type(view: EditorView, behind: string, letters: string): void {
  const { doc, tr } = view.state;
  let at = -1;
  doc.descendants((node, pos) => {
    const found = node.isTextblock && at < 0 ? node.textContent.indexOf(behind) : -1;
    if (found >= 0) at = pos + 1 + found + behind.length;
  });
  view.dispatch(tr.setSelection(TextSelection.create(doc, at)));
  // Each letter is a transaction of its own, made from the state the one before has left; a
  // transaction from an older state would be refused. This way plugins see the letters one at a
  // time, as in real typing.
  for (const letter of letters) {
    const { tr } = view.state;
    view.dispatch(letter === '\n' ? tr.split(tr.selection.from) : tr.insertText(letter));
  }
}

// Each saved text may differ from its source only where the typing makes it necessary. In "3*4"
// the star needs no escape until a second one arrives: "3*4*5" would read as emphasis, so the
// first star is escaped. A reference link whose words change no longer matches its definition, so
// it gets the address itself.
test.each([
  ['See https://e.com', 'e.com', '/path', 'See https://e.com/path'],
  ['See https://e.com/a', 'e.com/a', '。雾', 'See <https://e.com/a>。雾'],
  ['See www.e.com now', 'e.com', '/a', 'See www.e.com/a now'],
  ['See https://e.com/fog', 'fo', 'r', 'See https://e.com/forg'],
  ['See <https://e.com>', 'e.com', ' now', 'See <https://e.com> now'],
  ['See [it](https://e.com)', 'it', ' now', 'See [it](https://e.com) now'],
  ['Use `npm run\nbuild`', 'build', ' now', 'Use `npm run\nbuild` now'],
  ['\\\\*new* day', 'day', 's', '\\\\*new* days'],
  ['\\[fog] is\n\n> [fog]: /sea', 'is', 'n’t', '\\[fog] isn’t\n\n> [fog]: /sea'],
  ['*a **b *c* d** e*', 'e', 'f', '*a **b *c* d** ef*'],
  ['- a\n- b\n\n  [sea]: /sea\n- d', 'a', 'b', '- ab\n- b\n\n  [sea]: /sea\n- d'],
  ['Go www.e.com now', 'www.e', 'x', 'Go www.ex.com now'],
  ['<fog@e.com>', 'fog', 's', '<fogs@e.com>'],
  ['[*a* b]\n\n[*a* b]: /c', 'a', 's', '[*as* b](/c)\n\n[*a* b]: /c'],
  ['<div>\n*a*\n</div>\n# b', '', 'x', 'x\n\n<div>\n*a*\n</div>\n# b'],
  ['- <div>\n  *a*\n  </div>', '', 'x', '- x\n\n  <div>\n  *a*\n  </div>'],
  ['-   a\n\n    > b', '', 'x', '-   xa\n\n    > b'],
  ['| a   | b |\n| --- | :-: |\n| c_d | e |', 'a', 's', '| as   | b |\n| --- | :-: |\n| c_d | e |'],
  ['a_b, 3*4', '4', '*5', 'a_b, 3\\*4*5'],
  ['fog\nsea', 'fog', '\n', 'fog\n\nsea'],
  ['[](a.md)\n\n__b__\n\nfog', 'fog', 's', '[](a.md)\n\n__b__\n\nfogs'],
])('in %j, typed behind %j: %j', async (source, behind, letters, saved) => {
  // The editor does not hand out its view, so the spy collects the object behind each updateState
  // call. It must be in place before the editor opens; the last entry is then the view of this
  // case.
  const { contexts } = vi.spyOn(EditorView.prototype, 'updateState').mock;
  const { editor } = await open(`${source}\n`);
  type(contexts.at(-1) as EditorView, behind, letters);
  expect(editor.getMarkdown()).toBe(`${saved}\n`);
});

test('what comes to stand under an inner list is no part of its last point', async () => {
  const { editor, heard } = await open('- fog\n');
  // Position 6 is the end of "fog": three starts of nodes and three letters.
  editor.run(selectTextNearPosCommand.key, { pos: 6 });
  editor.insertMarkdown('- sea\n\nharbour');
  // The blank line carries the meaning: directly under "sea", the word "harbour" would be read as
  // a further line of that inner point, despite its smaller indent.
  expect(heard.at(-1)).toBe('- fog\n  - sea\n\n  harbour\n');
});

test('a short row of a table is filled up at its end', async () => {
  const { editor, heard } = await open('');
  editor.insertMarkdown('| a | b |\n| - | - |\n| 1 |');
  expect(heard.at(-1)).toContain('| 1 | |');
});

test.each([
  ['<td>a</td><td>b</td><td rowspan="2">c</td></tr><tr><td>d</td>', ['a', 'b', 'c', 'd', '', '']],
  ['<td>a<div>b</div><div>c</div></td><td><ul><li>d<ul><li>e</li></ul></li></ul></td>', ['a|b|c', 'd|e']],
])('cells of a pasted table keep their places and lines: %s', (cells, texts) => {
  const page = document.createElement('div');
  // Line breaks leave no trace in textContent, so they are turned into bars first. In the first
  // case "c" spans two rows: the second row gets "d", an empty cell for the missing column and
  // another below "c".
  page.innerHTML = flattenPastedTables(`<table><tr>${cells}</tr></table>`).replaceAll('<br>', '|');
  expect([...page.querySelectorAll('td')].map((cell) => cell.textContent)).toEqual(texts);
  // The text of the page equals that of its cells joined, so nothing has slipped out of the table.
  expect(page.textContent).toBe(texts.join(''));
});

test('a click on the box of a task checks it', async () => {
  const { heard } = await open('- [ ] fog\n- sea\n');
  // The plain point is clicked as well and must not react: one report and one checked box are
  // expected for two clicks.
  for (const label of document.querySelectorAll('.label-wrapper')) {
    label.dispatchEvent(new Event('pointerdown', { bubbles: true, cancelable: true }));
  }
  expect(heard).toEqual(['- [x] fog\n- sea\n']);
  expect(document.querySelectorAll('.label.checked')).toHaveLength(1);
});

test('the points of a list are numbered anew when one is added after some letters', async () => {
  const { editor } = await open('1. one\n2. two\n');
  // Three small changes within a line come before the split. A plugin that passes over such
  // changes must still take up the numbering again once the list itself changes.
  for (const letter of 'fog') editor.insertMarkdown(letter);
  editor.run(splitListItemCommand.key);
  const labels = [...document.querySelectorAll('.label')].map((label) => label.textContent);
  expect(labels).toEqual(['1.', '2.', '3.']);
});

test('a numbered point that comes to lead a bullet list leaves the header as it is', async () => {
  const header = '---\nstage: script\n---\n\n';
  const { editor, heard } = await open(`${header}- fog\n\n  5. sea\n`);
  // The inner point goes first, as lifting it moves nothing before it and 4 stays the start of
  // "fog". "sea" begins seven positions later: three letters, the end of their paragraph, and the
  // starts of list, point and paragraph.
  for (const pos of [11, 4]) {
    editor.run(selectTextNearPosCommand.key, { pos });
    editor.run(liftListItemCommand.key);
  }
  expect(heard.at(-1)).toBe(`${header}fog\n\n1. sea\n`);
});

test('a caption is stored at its last letter', async () => {
  const { heard } = await open('![a](a.png "b")\n');
  const caption = document.querySelector<HTMLInputElement>('.caption-input')!;
  caption.value = 'fog';
  caption.dispatchEvent(new Event('input', { bubbles: true }));
  // No blur or Enter follows the input event, so the caption has to be stored at once, in a single
  // report.
  expect(heard).toEqual(['![a](a.png "fog")\n']);
});

test('to a reader the header of a document is a table', async () => {
  const header = ['title: "a: b"', '# a comment', 'tags:', 'no pair'].join('\n');
  await open(`---\n${header}\n---\n`);
  const cells = document.querySelectorAll('.frontmatter-node__preview > *');
  // Values are cut off at the first colon only and keep their quotes. A key without a value shows
  // a dash, while the comment and the line without a colon get no cells.
  expect([...cells].map((cell) => cell.textContent)).toEqual(['title', '"a: b"', 'tags', '—']);
});

async function openPage(props: Omit<MarkdownEditorProps, 'onChange'>) {
  // Tests find buttons by their English names, whatever language was set before.
  setUiLanguage('en');
  const onChange = vi.fn();
  const shown = await renderForTest(<RichMarkdownEditorInner {...props} onChange={onChange} />);
  // The editor is created asynchronously. waitFor repeats its callback while that throws, and the
  // short pause inside act lets React show what has become ready in the meantime.
  await vi.waitFor(async () => {
    await act(() => new Promise((resolve) => setTimeout(resolve, 10)));
    shown.button('Bold');
  });
  return { shown, onChange };
}

test('who comes back to a text finds the place where they left it', async () => {
  const page = () => document.querySelector('.md-editor__page')!;
  const { shown } = await openPage({ content: 'Fog', textKey: 'p/script.md' });
  // happy-dom lays nothing out, so the scroll position is set by hand and the event that a browser
  // would send is sent along.
  page().scrollTop = 40;
  page().dispatchEvent(new Event('scroll'));
  await shown.close();
  for (const [textKey, place] of [
    ['p/topic.md', 0],
    ['p/script.md', 40],
  ] as const) {
    // The other text comes first and has to start at 0, which shows that places are kept by
    // textKey and outlast the closed page. Closing in each round leaves one page for the lookup to
    // find.
    const { shown } = await openPage({ content: 'Fog', textKey });
    expect(page().scrollTop).toBe(place);
    await shown.close();
  }
});

// A default applies to undefined only, so the case with an empty string really starts without
// text. There the point ends in a coded blank, because a box with nothing behind it is not read as
// a task.
test.each([
  ['Bullet list', '- word'],
  ['Numbered list', '1. word'],
  ['Task list', '- [ ] word'],
  ['Task list', '- [ ] &#x20;', ''],
  ['Quote', '> word'],
  ['Code block', '```\nword\n```'],
  ['Table', '| :- | :- | :- |'],
  ['Divider', '***'],
])('the bar makes a %s', async (name, markdown, content = 'word') => {
  const { shown, onChange } = await openPage({ content });
  await shown.click(shown.button(name));
  expect(onChange.mock.lastCall?.[0]).toContain(markdown);
  await shown.close();
});
