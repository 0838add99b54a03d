// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { create } from 'zustand';
import { renderForTest } from '../../../renderForTest';
import { ImageMentionPromptEditor } from './ImageMentionPromptEditor';
import { mentionQueryAtCaret, renumberMentionsAfterRemoval, stripImageMentions } from './mentionText';

// An empty query still counts as asking, since "@" alone is enough; undefined means that no name
// is being typed. The letter before "@" decides: "mail@2" is refused for its Latin "l", while "里@"
// passes. A space after the name ends the query.
test.each([
  ['@', ''],
  ['雨夜 @2', '2'],
  ['一行\n@背', '背'],
  ['雨夜里@', ''],
  ['mail@2', undefined],
  ['@背景图 ', undefined],
])('"%s" asks for pictures by "%s"', (text, query) => {
  expect(mentionQueryAtCaret(text)).toBe(query);
});

test.each([
  ['@背景图 里 @参考图1 和 @参考图4', 0, 5, '里 @背景图 和 @参考图3'],
  ['@参考图1 @参考图12 远', 1, 13, '@参考图11 远'],
  ['@参考图12 远', 1, 5, '@参考图12 远'], // no picture's name
  ['@背景图 里，@参考图2。', 1, 3, '里，。'],
  ['@参考图1', 7, 5, '@参考图1'],
])('%s without picture %i of %i', (text, removed, count, left) => {
  expect(renumberMentionsAfterRemoval(text, removed, count)).toBe(left);
});

test('a name that is stripped takes one space along', () => {
  expect(stripImageMentions('@参考图1  到 @参考图0')).toBe(' 到 ');
});

/** The data of a film. */
const useFilm = create(() => ({
  prompt: '雨夜 @参考图1 与 @参考图5',
  pictures: ['asset://p/images/a.png', 'asset://p/images/b.png', 'asset://p/images/c.png'],
}));

function Form() {
  const { prompt, pictures } = useFilm();
  return (
    <ImageMentionPromptEditor
      value={prompt}
      sourceImageUrls={pictures}
      onChange={(text) => useFilm.setState({ prompt: text })}
      label="Scene"
      placeholder=""
      editorId="part1"
    />
  );
}

test('names of pictures show as chips, those that are pasted and those whose picture comes later too', async () => {
  const page = await renderForTest(<Form />);
  const field = page.container.querySelector<HTMLElement>('[contenteditable]')!;
  const chips = () =>
    [...field.querySelectorAll<HTMLElement>('.mention-chip')].map((chip) => chip.dataset.token);
  expect(chips()).toEqual(['@参考图1']);
  const clipboardData = { getData: () => '@背景图\r\n' };
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData });
  await act(async () => field.dispatchEvent(paste));
  expect(useFilm.getState().prompt).toBe('@背景图\n雨夜 @参考图1 与 @参考图5');
  expect(chips()).toEqual(['@背景图', '@参考图1']);
  // Six pictures make index 5 valid. The prompt does not change, so the new chip can only come
  // from the longer list.
  const pictures = Array.from({ length: 6 }, (_, at) => `asset://p/images/${at}.png`);
  await act(async () => useFilm.setState({ pictures }));
  expect(chips()).toEqual(['@背景图', '@参考图1', '@参考图5']);
  await page.close();
});
