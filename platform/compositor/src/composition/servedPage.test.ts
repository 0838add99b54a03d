/*
 * Compares whole served pages character by character, so a stray change anywhere in the text fails
 * too. All cases run in film mode without a composition, so no element gets a media number.
 */
import { expect, test } from 'vitest';
import { servedPage } from './servedPage';

const RUNTIME = '<script src="/_film/runtime/1"></script>';
const GATE = '<script>__film.loadFonts()</script><script src="/_film/gate/1"></script>';

const serve = (text: string) =>
  servedPage(text, {
    media: 'film',
    composition: undefined,
    gsapFiles: new Set(['gsap.min.js']),
    // Relative addresses such as f.css get no answer here and must come out as they went in.
    served: (address) => (/^(https?|asset):/.test(address) ? '/file' : undefined),
    ticket: '1',
  });

// In the first case "gsap@3" becomes gsap.min.js, which the set holds, so the gate goes before the
// next script. Dropping the integrity attribute leaves its space behind.
test.each([
  [
    'GSAP is carried along, and the fonts are awaited by the first script that could measure text',
    '<head><script src="https://cdn.example/npm/gsap@3" integrity="x"></script><link href="f.css"><script>a()</script>',
    `<head>${RUNTIME}<script src="/_film/gsap/gsap.min.js" ></script><link href="f.css">${GATE}<script>a()</script>`,
  ],
  [
    'stylesheets and fonts of the web stay there, its pictures do not',
    '<link href="https://a.example/a.css"><style>@import url(https://a.example/b.css);@font-face{src:url(https://a.example/c)}a{background:url("https://a.example/d")}</style>',
    `${RUNTIME}<link href="https://a.example/a.css"><style>@import url(https://a.example/b.css);@font-face{src:url(https://a.example/c)}a{background:url('/file')}</style>`,
  ],
  [
    'the page keeps its document type and its quotes',
    '<!-- film --><!doctype html><p style="background:url(asset://p/a.png)"><img srcset="asset://p/a.png 2x, b.png">',
    `<!-- film --><!doctype html>${RUNTIME}<p style="background:url('/file')"><img srcset="/file 2x, b.png">`,
  ],
])('%s', (_, text, expected) => {
  expect(serve(text)).toBe(expected);
});
