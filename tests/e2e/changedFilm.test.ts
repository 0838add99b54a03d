import { expect, test } from 'vitest';
import { runFfmpeg } from '../../main/media';
import { doubles, maker, openForEachFilm, WISH } from './wholeFilm';

openForEachFilm();

/** Of the renderings between the first and the last one, a picture of each second is looked at. */
const SEEN_FPS = 10;

const decode = async (film: string, ...args: string[]) =>
  (await runFfmpeg(['-v', 'error', '-i', film, ...args, 'pipe:1'])).stdout;

interface Film {
  seconds: number;
  /** Of each second a small picture. */
  pictures: Buffer[];
  /** Of each second the strip with the captions, black and white. */
  captions: Buffer[];
  /** Of each second, how loud it is, from 0 to 1. */
  loudness: number[];
}

async function watch(): Promise<Film> {
  const film = maker.path('exports/final.mp4');
  const small = await decode(
    film,
    ...['-vf', 'fps=1:start_time=0,scale=16:9', '-f', 'rawvideo', '-pix_fmt', 'rgb24'],
  );
  const strip = await decode(
    film,
    ...['-vf', 'fps=1:start_time=0,crop=800:60:240:576,scale=200:15,lutyuv=y=gte(val\\,215)*255'],
    ...['-f', 'rawvideo', '-pix_fmt', 'gray'],
  );
  const sound = await decode(film, '-f', 's16le', '-ac', '1', '-ar', '8000');
  const waves = new Int16Array(sound.buffer, sound.byteOffset, Math.floor(sound.length / 2));
  const seconds = Math.round(waves.length / 800) / 10;
  const cut = (bytes: Buffer, size: number) =>
    Array.from({ length: Math.floor(bytes.length / size) }, (_, at) =>
      bytes.subarray(at * size, (at + 1) * size),
    );
  return {
    seconds,
    pictures: cut(small, 432),
    captions: cut(strip, 3000),
    loudness: Array.from({ length: Math.ceil(seconds) }, (_, at) => {
      const part = waves.subarray(at * 8000, (at + 1) * 8000);
      return Math.sqrt(part.reduce((sum, wave) => sum + (wave / 32_768) ** 2, 0) / (part.length || 1));
    }),
  };
}

async function replaceText(selector: string, text: string): Promise<void> {
  const { page } = maker.window;
  await page.locator(selector).click({ count: 3 });
  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  await page.keyboard.type(text);
}

/** In which seconds two films look different; each is encoded anew, and never the same to the last bit. */
function differences(one: Buffer[], other: Buffer[], tolerance = 3): number[] {
  const isSame = (picture: Buffer, next: Buffer | undefined) =>
    next !== undefined &&
    picture.reduce((sum, value, at) => sum + Math.abs(value - next[at]!), 0) <= tolerance * picture.length;
  return one.flatMap((picture, at) => (isSame(picture, other[at]) ? [] : at));
}

/** What was paid for, beside the talk. */
const listOrders = () =>
  doubles.gateway.requests.flatMap(({ method, path }) =>
    method === 'POST' && path !== '/v1/chat/completions' ? path : [],
  );

const PLAN = ['research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json'];

test('a film is changed six times, and each rendering has the change', async () => {
  const { window } = maker;
  const { page } = window;
  await maker.say(WISH);
  await maker.approve(...PLAN);
  await maker.answer('就按这个方案');
  await maker.generate();
  await maker.waitForCut();
  await maker.renderNext();
  const first = await watch();

  // A longer film, by a word in the talk.
  await maker.say('把影片改成 10 秒，后面的文件全部同步更新');
  await maker.approve(...PLAN.slice(1));
  await maker.answer('还是这样');
  await maker.updateNext();
  await maker.renderNext(SEEN_FPS);
  const longer = await watch();
  expect([first.seconds, longer.seconds]).toEqual([6.5, 11.5]);

  // A picture that is made again, and the film that starts from it.
  await maker.openNode('Shot 01 Image');
  await replaceText('textarea[aria-label="提示词"]', '远景，夜里下着雪，灯塔亮着灯；剪影风格');
  await window.click('.node-panel__foot button:enabled');
  await window.waitFor('.react-flow__node[data-id$="S01-video"] ::-p-text(内容已改)');
  await maker.updateNext();
  await maker.renderNext(SEEN_FPS);
  const snowy = await watch();
  expect(differences(longer.pictures, snowy.pictures)).toEqual([0, 1]);

  // A line on the canvas: caption and voice follow.
  await maker.openNode('Storyboard');
  await window.click('.shots-panel__row button');
  await replaceText('textarea[placeholder*="台词"]', '雪落在海上。');
  await maker.updateNext();
  await maker.renderNext(SEEN_FPS);
  const spoken = await watch();
  expect(differences(snowy.captions, spoken.captions, 0)).toEqual([0, 1]);
  expect(Math.abs(snowy.loudness[0]! - spoken.loudness[0]!)).toBeGreaterThan(0.002);

  // A shot removed, whose line was to be spoken otherwise.
  const paid = listOrders().length;
  await replaceText('textarea[placeholder*="台词"]', '没有人听。');
  await window.click('.right-panel [aria-label="返回"]');
  await window.click('.shots-panel__row [aria-label^="删除"]');
  await maker.cutNext();
  await maker.renderNext(SEEN_FPS);
  const shorter = await watch();
  expect(shorter.seconds).toBe(9.5);
  expect(differences(spoken.pictures.slice(2), shorter.pictures)).toEqual([]);
  expect(listOrders()).toHaveLength(paid);

  // A shot added by hand.
  await maker.openNode('Storyboard');
  await window.click('.shots-panel__add');
  await window.click('.shots-panel__row button ::-p-text(—)');
  await replaceText('textarea[placeholder^="详细描述"]', '海鸥飞过灯塔');
  await replaceText('.right-panel input[type="number"]', '2');
  await maker.addShotNext();
  expect(listOrders().slice(paid)).toEqual(['/v1/images/generations', '/v1/video/generations']);

  // Music beneath all of it, also where nobody speaks.
  expect(shorter.loudness.at(-1)).toBe(0);
  await window.click('nav button ::-p-text(画布)');
  await page.waitForSelector('.react-flow__node');
  await page.locator('.react-flow__pane').click({ button: 'right', offset: { x: 400, y: 8 } });
  await window.click('[role="menuitem"] ::-p-text(音乐)');
  await replaceText('textarea[placeholder^="描述风格"]', '安静的钢琴');
  await replaceText('textarea[placeholder^="填写歌词"]', '[Instrumental]');
  await window.click('.node-panel__foot button:enabled');
  await maker.cutNext();
  await maker.renderNext();
  const scored = await watch();
  expect(scored.loudness.at(-1)).toBeGreaterThan(0.001);
  expect(scored.seconds).toBe(11.5);
});
