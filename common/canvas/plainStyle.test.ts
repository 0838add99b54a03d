/*
 * Checks that plainStyle drops a property whole when its value calls a function that is not on its
 * list or holds a backslash.
 */
import { expect, test } from 'vitest';
import { plainStyle } from '.';

// With undefined as the second entry, the style has to come back as it was.
test.each([
  [{ width: 280, height: 'auto', color: 'rgb(1, 2, 3)', border: '1px solid var(--tl-border)' }, undefined],
  [{ width: 'calc(100% - (2 * 4px))' }, undefined],
  [{ backgroundImage: 'url(https://a.test/?d=1)' }, {}],
  [{ width: 1, background: 'red URL("https://a.test")' }, { width: 1 }],
  [{ mask: 'image-set("https://a.test" 1x)', filter: 'var(--x, src("https://a.test"))' }, {}],
  [{ '--picture': '\\75rl(https://a.test)', cursor: 'u\\72l(https://a.test)' }, {}],
])('%j is drawn as %j', (style, drawn) => {
  expect(plainStyle(style)).toEqual(drawn ?? style);
});
