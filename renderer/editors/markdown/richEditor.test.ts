// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest';
import { createRichMarkdownEditor, type RichMarkdownEditor } from './createRichMarkdownEditor';

let editor: RichMarkdownEditor;
afterEach(() => editor.destroy());

async function open(content: string) {
  // Tests get this very array, and onChange goes on filling it, so they read it after their edits
  // and find the reports in order.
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
  return heard;
}

test('the page’s own texts are not reported back, and the next edit always is', async () => {
  const heard = await open('one\n');
  editor.setMarkdown('two\n');
  // The same document in other words: the editor has nothing to replace.
  editor.setMarkdown('two\n\n');
  expect(heard).toEqual([]);
  // The second setMarkdown changed nothing, so a mark meaning "pass over the next change" would
  // still be set here and swallow this insert.
  editor.insertMarkdown('**three** ');
  expect(heard).toHaveLength(1);
  expect(heard[0]).toContain('**three**');
  expect(editor.getMarkdown()).toBe(heard[0]);
});

test('header, alternative texts and empty cells come back as they were', async () => {
  const source =
    '---\ntitle: "a: b"\n---\n\n![灯塔](asset://p1/images/a.png)\n\n| a | b |\n| - | - |\n| 1 |   |\n\nEnd\n';
  const heard = await open('x');
  editor.setMarkdown(source);
  editor.insertMarkdown('New');
  // The word may land beside the last line, so "End" and its line break, four characters, are cut
  // from what is looked for, and extra blank lines around the word are evened out.
  expect(
    heard
      .at(-1)
      ?.replace('New', '')
      .replace(/\n{3,}/g, '\n\n'),
  ).toContain(source.slice(0, -4));
});
