/*
 * Lints small workspaces written to disk and compares the findings as short strings of severity,
 * rule and line. The helper lint makes a fresh folder for each call, and page wraps a body and a
 * script in a valid root, so a case shows what its own lines add. FFmpeg makes the sounds,
 * pictures and films as the tests run, the first of them while the module loads. Expected lines
 * count in the page that was handed in; a finding inside a sub-page has the line of the element
 * that holds it.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg } from '../../test/program';
import { openWorkspace } from '../composition/Workspace';
import { NamedFiles } from '../files/NamedFiles';
import { lintWorkspace } from './lintWorkspace';

const DEFAULT_PAGE = readFileSync(
  join(import.meta.dirname, '../../../../resources/composition-template/index.html'),
  'utf8',
);

async function lint(
  page: string,
  files: Record<string, string | Buffer> = { 'project.json': '{}' },
  fetching = new AbortController().signal,
): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'lint-'));
  // The page comes last, so it wins over an index.html among the files.
  for (const [name, content] of Object.entries({ ...files, 'index.html': page })) {
    // Joining ".." gives the parent of the file, so "look/deep/b.css" gets its folders before it
    // is written.
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  const workspace = openWorkspace(folder);
  // Downloads would land in the workspace folder itself. The same signal goes to the linter: it
  // ends downloads here and tells the file rule there that an address was slow rather than wrong.
  const named = new NamedFiles(workspace, folder, fetching);
  const findings = await lintWorkspace(workspace, new Set(['gsap.min.js']), named, fetching);
  return findings.map(({ severity, rule, line }) => `${severity} ${rule} ${line}`);
}

const tone = ffmpeg('-f', 'lavfi', '-i', 'sine=d=0.1', '-f', 'wav', 'pipe:1');

/**
 * The one family that these workspaces declare. Its presence also switches the font rule on, which
 * stays silent without a font-face.css.
 */
const FONTS = '@font-face {\n  font-family: "Source Han Sans SC";\n  src: url("./a.woff2");\n}\n';

test('the default page stays clean, also as tools change it', async () => {
  const files = { 'project.json': '{}', 'fonts/font-face.css': FONTS, 'assets/audio/pop.wav': tone };
  expect(await lint(DEFAULT_PAGE, files)).toEqual([]);
  // A replacement that finds nothing leaves the text as it was, without an error. When the
  // template changes, this search text and those below must change with it, or the test goes on
  // with less than it means to cover.
  const patched = DEFAULT_PAGE.replace(
    'data-duration="6" data-track-index',
    'data-duration="9.5" data-track-index',
  );
  // The two sounds run from 1 to 3 and from 2 to 4 seconds on the same track, and this overlap
  // must bring no finding.
  const sound = (id: number) =>
    `<audio id="sfx-c${id}" class="clip" src="assets/audio/pop.wav" data-start="${id}" data-duration="2" data-track-index="15"></audio>`;
  const caption =
    '<div id="c1" class="caption-group effect-pack-pop" data-start="1" data-duration="2" style="--ep-color:#fff;--ep-size:72px">' +
    '<div class="effect-pack-content" data-effect-pack-content="pop">Words</div></div>';
  // Styles, sounds, a caption and a marked tween go in where tools would put them. The "$&" at the
  // end puts the matched text back, so the registration of the timeline stays behind the new
  // tween.
  const packed = patched
    .replace('</head>', '<style data-effect-pack-style="pop">.x{color:var(--ep-color)}</style></head>')
    .replace(
      '<script>\n',
      `${sound(1)}${sound(2)}${caption}<audio src="assets/audio/pop.wav"></audio>\n<script>\n`,
    )
    .replace(
      'window.__timelines["default"]',
      '/* pack:c1:pop:entrance */\ntl.from("#c1", { scale: 0 }, 1);\n$&',
    );
  expect(await lint(packed, files)).toEqual([]);
});

const page = (body: string, script = 'window.__timelines = { film: gsap.timeline({ paused: true }) };') =>
  `<div id="root" data-composition-id="film" data-duration="2" data-width="64" data-height="36">\n${body}\n<script>\n${script}\n</script></div>`;

test.each([
  ['no root', '<p>film</p>', ['error root-missing 1']],
  [
    'no length',
    '<div data-composition-id="a" data-width="9" data-height="9"></div>',
    ['error length-missing 1'],
  ],
  ['no size', '<div data-composition-id="a" data-duration="1"></div>', ['error size-missing 1']],
  ['wrapped', `<template>${page('')}</template>`, ['error root-in-template 1']],
  ['repeated id', page('<p id="a"></p>\n<p id="a"></p>'), ['error id-repeated 3']],
  [
    'clip times',
    page('<p id="a" class="clip" data-start="1s" data-duration="1"></p>'),
    ['error clip-times 2'],
  ],
  [
    'missing files',
    page(
      '<img src="a.png">\n<video muted src="asset://other/videos/b.mp4"></video>\n<p style="background:url(c.png)">\n<script src="lib/gsap.js"></script>\n<svg><image href="d.png"/></svg>',
    ),
    ['error file-unusable 2', 'error file-unusable 3', 'error file-unusable 4', 'error file-unusable 6'],
  ],
  ['media id', page('<p data-zv-id="a"></p>'), ['error media-id 2']],
  ['loud video', page('<video></video>'), ['warning video-not-muted 2']],
  ['font path', `<link rel="stylesheet" href="../fonts/font-face.css">${page('')}`, ['warning font-path 1']],
  [
    'network',
    page(
      '<link rel="stylesheet" href="https://fonts.example/css">\n<script src="//cdn.example/gsap.min.js"></script><link rel="preconnect" href="https://fonts.example">',
    ),
    ['warning network 2'],
  ],
  [
    'imports from the network alone',
    '<style>/* @import "//a.example/b"; */ @import "fonts/font-face.css"</style><script src="https://cdn.example/gsap.min.js"></script>\n' +
      page('<style>@import url(https://fonts.example/css);</style>'),
    ['warning network 3'],
  ],
  [
    'unknown fonts',
    page('<style>\np { font: 700 9px/1 "Source Han Sans SC", PingFang SC, serif }</style>'),
    ['warning font-undeclared 3'],
  ],
  [
    'known fonts beside calculated sizes and old notes',
    page(
      '<style>/* font-family: Arial; */ p { font: 700 clamp(20px, calc(1vw + 2px), 60px)/1.1 "Source Han Sans SC" }\nb { font-family: var(--own, "Source Han Sans SC", serif) }</style>',
    ),
    [],
  ],
  [
    'the size from before the page was turned',
    page(
      '<style>\nbody, html { width: 36px }\n#root { color: red; height: 64px; max-width: 1px }</style>',
    ).replace('id="root"', 'id="root" style="width: 36px"'),
    ['warning size-differs 1', 'warning size-differs 3', 'warning size-differs 4'],
  ],
  [
    'sizes that fit, are relative, or hold elsewhere',
    page(
      '<style>#root { width: 1px } /* } #root { height: 1px } */ @media print { a { b: c } #root { height: 1px } }\n' +
        '#root .a, #root:hover { height: 1px } #root { width: 64px; height: 100% } body { width: 100vw }\n' +
        `@font-face { src: url("data:font/woff2;base64,${'A'.repeat(500_000)}") }</style>`,
    ),
    [],
  ],
  ['broken script', page('', 'let a;\nlet b = ;'), ['error script-syntax 5']],
  ['unregistered', page('', 'gsap.timeline();'), ['error timeline-unregistered 3']],
  [
    'a root without an id',
    page('', 'window.__timelines.a = gsap.timeline();').replace(/data-comp\S+/, ''),
    [],
  ],
  ['computed key', page('', 'for (const id of ["film"]) window.__timelines[id] = gsap.timeline();'), []],
  ['registry made on the way', page('', '(window.__timelines ??= {}).film = gsap.timeline();'), []],
  ['registration in a file', page('<script src="data:,"></script>', 'gsap.registerPlugin(SplitText);'), []],
  [
    'registration by a function',
    page('', 'Object.assign(window.__timelines, { film: gsap.timeline() });'),
    [],
  ],
  [
    'media control',
    page(
      '<video id="v" muted></video>',
      'const v = document.getElementById("v");\nv.play(); tl.pause();\ndocument.querySelectorAll("video").forEach((each) => { each.currentTime = 1; });',
    ),
    ['error media-control 5', 'error media-control 6'],
  ],
  [
    'media control in other words',
    page(
      '<video id="v" class="shot" muted></video>',
      'let v;\nv = document.querySelector(".shot"); v?.pause();\nfor (const each of document.querySelectorAll("video")) each.load();\ntl.to("#v", { currentTime: 2 }).to(state, { currentTime: 2 }).pause();',
    ),
    ['error media-control 5', 'error media-control 6', 'error media-control 7'],
  ],
  [
    'wrong clocks',
    page('', 'setTimeout(draw);\nsetInterval(draw, 40);\nwindow.__zvSeek = draw;'),
    ['error seek-function 6', 'warning timer 5'],
  ],
])('finds: %s', async (_, text, expected) => {
  expect(await lint(text, { 'project.json': '{}', 'fonts/font-face.css': FONTS })).toEqual(expected);
});

/**
 * Three pictures make an animated GIF, one makes a still that has the same format; only the count
 * tells them apart.
 */
const makeGif = (pictures: number) =>
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x48', '-frames:v', String(pictures), '-f', 'gif', 'pipe:1');

test('sub-pages and styles are held to what a film can show', async () => {
  const host = (name: string) => `<div data-composition-id="s" data-composition-src="${name}"></div>`;
  // Each of the eight pages holds the next one ten times, so following them all would read 9.html
  // a hundred million times. Linting must give up with a sub-page error instead.
  const maze = [1, 2, 3, 4, 5, 6, 7, 8].map((at) => [`${at}.html`, host(`${at + 1}.html`).repeat(10)]);
  // Two loops must come to an end here: round.html holds itself, and a.css and b.css import each
  // other. The address of blink.gif in b.css is relative to that sheet and has a query, yet must
  // lead to the same file.
  const files = {
    ...Object.fromEntries(maze),
    '9.html': 'The end',
    'project.json': '{}',
    'scene.html': `<template><video muted src="gone.mp4"></video>${host('inner.html')}</template>`,
    'inner.html': '<img src="lost.png"><img src="img/blink.gif">',
    'round.html': host('round.html'),
    'look/a.css': '/* url(../img/blink.gif) */ @import "deep/b.css"; p{background:url(../img/still.gif)}',
    'look/deep/b.css': '@import url(../a.css); b{background:url("../../img/blink.gif?2")}',
    'img/blink.gif': makeGif(3),
    'img/still.gif': makeGif(1),
    'img/turn.svg': '<svg xmlns="http://www.w3.org/2000/svg"><animateTransform /></svg>',
  };
  const body = [
    host('scene.html'),
    host('round.html') + host('none.html') + host('1.html'),
    '<p style="background:url(img/blink.gif)"></p><p style="background:url(img/still.gif)"></p>',
    '<link rel="stylesheet" href="look/a.css">',
    '<style>@import "look/a.css";</style>',
    '<img src="img/turn.svg"><svg><animateTransform /></svg>',
  ];
  expect(await lint(page(body.join('\n')), files)).toEqual([
    'error file-unusable 2',
    'error file-unusable 2',
    'error sub-page 3',
    'error sub-page 3',
    'error sub-page 3',
    ...[4, 5, 6, 7].map((line) => `error animation-out-of-time ${line}`),
  ]);
});

/** A short film whose file begins with what it needs to be read. */
function makeFilm(name: string, ...options: string[]): Buffer {
  // FFmpeg needs a real file here, as it has to go back in an MP4 to move the index to the front.
  const file = join(mkdtempSync(join(tmpdir(), 'lint-')), name);
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=64x48:d=1', ...options, file);
  return readFileSync(file);
}

test('what a render would fail on is found in the page and its sub-pages', async () => {
  // With its index in front, the first half of the film can still be probed. What gives it away is
  // the "mdat" box, whose stated length runs past the end of the file; for WebM it is the length
  // of the segment.
  const film = makeFilm('a.mp4', '-movflags', '+faststart');
  const webm = makeFilm('a.webm', '-c:v', 'libvpx');
  const files = {
    'project.json': '{}',
    'scene.html': '<video muted src="torn.mp4"></video>\n<img src="http://127.0.0.1:9/a.png">',
    'torn.mp4': 'no film',
    'cut.mp4': film.subarray(0, film.length / 2),
    'whole.mp4': film,
    'cut.webm': webm.subarray(0, webm.length / 2),
    'whole.webm': webm,
    'tone.mp3': tone,
  };
  const body = [
    '<div data-composition-id="s" data-composition-src="scene.html"></div>',
    '<audio src="tone.mp3"></audio><audio src="https://localhost/a.mp3"></audio>',
    '<video muted src="whole.mp4"></video><video muted src="whole.webm"></video>',
    '<video muted src="cut.mp4"></video>',
    '<video muted src="cut.webm"></video>',
  ];
  expect(await lint(page(body.join('\n')), files)).toEqual(
    [2, 2, 3, 5, 6].map((line) => `error file-unusable ${line}`),
  );
});

test('what the web is slow to send is no error yet', async () => {
  // The signal has fired before linting starts, so the failed download of a web address becomes a
  // warning instead of file-unusable.
  const found = await lint(page('<img src="https://slow.example/a.png">'), undefined, AbortSignal.abort());
  expect(found).toEqual(['warning address-slow 2']);
});

test('a page alone in a folder is only asked whether it can be used', async () => {
  // Without a project.json, neither the wrapping template nor the absent video is reported, though
  // both are errors in the cases above. A missing root and a broken script still are.
  const old =
    '<template><div id="root"><video id="a" class="clip" data-start="0" data-duration="3" src="gone.mp4"></video></div></template>';
  expect(await lint(old, {})).toEqual([]);
  expect(await lint('<p></p><script>let = ;</script>', {})).toEqual([
    'error root-missing 1',
    'error script-syntax 1',
  ]);
});

test('a video that ends half a second before its shot is named, unless it begins anew', async () => {
  const film = join(mkdtempSync(join(tmpdir(), 'film-')), 'v.mkv');
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=32x32:d=2', film);
  const shot = (id: string, seconds: number, more = '') =>
    `<video id="${id}" muted class="clip" src="v.mkv" data-start="0" data-duration="${seconds}" data-track-index="1" ${more}></video>`;
  const shots = [
    shot('a', 2.4),
    shot('b', 2.6),
    shot('c', 2, 'data-source-start="0.3"'),
    shot('d', 1.8, 'data-source-start="0.8"'),
    shot('e', 9, 'loop'),
  ];
  const findings = await lint(page(shots.join('\n')), { 'project.json': '{}', 'v.mkv': readFileSync(film) });
  // Other rules may have remarks on these shots, which do not matter here.
  expect(findings.filter((finding) => finding.includes('video-too-short'))).toEqual([
    'warning video-too-short 3',
    'warning video-too-short 5',
  ]);
});
