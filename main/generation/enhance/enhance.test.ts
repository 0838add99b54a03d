/*
 * Exercises prompt rewriting from the request channel down to the parsing of the model's reply.
 * The doubles are started and made current before the handlers are registered, and media files are
 * written into project p, so the first test can travel the whole path: frames, shrunken pictures,
 * chat call, extracted text. The other tests take smaller pieces: refusals through the same
 * channel, the runner with a rewrite that ends only by its signal, and the text functions called
 * directly.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AnswerOf, AskOf } from '../../../bridge';
import { ipc, type Requester } from '../../../platform/desktop';
import { type ChatRequest, clip, type Doubles, picture, startDoubles } from '../../../tests/doubles';
import { getProjectDir } from '../../projects';
import {
  buildEnhanceMessages,
  extractEnhancedPrompt,
  normalizeEnhanceLanguage,
} from './buildEnhanceMessages';
import { frameTimes } from './enhanceQuorvelPrompt';
import { createEnhanceRunner, registerQuorvelHandlers } from './registerQuorvelHandlers';

type Ask = AskOf<'quorvel.enhancePrompt'>;

let doubles: Doubles;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerQuorvelHandlers();
  const assets = join(getProjectDir('p'), 'assets');
  await mkdir(assets, { recursive: true });
  await writeFile(join(assets, 'film.mp4'), clip);
  await writeFile(join(assets, 'wide.png'), await picture('1536x1024'));
  await writeFile(join(assets, 'small.png'), await picture('40x30'));
});
afterAll(() => doubles.stop());

/**
 * The prompt has outer spaces, a brace placeholder and `$&`, which a string replacement would
 * expand to the matched text. Templates that are filled by replacing must therefore hand it on as
 * typed.
 */
const request = (changes: Partial<Ask> = {}): Ask => ({
  clientRequestId: randomUUID(),
  mode: 't2v',
  prompt: ' a red {image_num} $& hat ',
  enhanceModel: 'seer',
  imageAssetUrls: [],
  ...changes,
});
const enhance = (changes: Partial<Ask>) =>
  ipc.invoke({ id: 1 } as Requester, 'quorvel.enhancePrompt', request(changes)) as Promise<
    AnswerOf<'quorvel.enhancePrompt'>
  >;

test('the model sees frames of the film and the pictures under their slots', async () => {
  let asked: ChatRequest | undefined;
  // The reply wraps its JSON in a code fence and pads the text, so both have to come off before
  // the answer is compared.
  doubles.gateway.chat.reply({ model: 'seer' }, (chat) => {
    asked = chat;
    return { text: '```json\n{"rewritten_text": " Put on the hat of image2. "}\n```' };
  });
  // The second address has no file and the fourth is null. Both drop out, yet small.png keeps the
  // number of its place in the list and is called image2, not image1.
  const answer = await enhance({
    mode: 'rv2v',
    sourceAssetUrl: 'asset://p/film.mp4',
    imageAssetUrls: ['asset://p/wide.png', 'asset://p/gone.png', 'asset://p/small.png', null],
  });
  expect(answer).toEqual({ ok: true, prompt: 'Put on the hat of image2.' });

  // The content starts with one text part; the pictures follow in the order in which that text
  // numbers them.
  const [text, ...pictures] = asked!.messages.at(-1)!.content as {
    text: string;
    image_url: { url: string };
  }[];
  expect(text!.text.match(/^\d\. (frame\d|image\d)/gm)).toEqual([
    ...['1. frame0', '2. frame1', '3. image0', '4. image2'],
  ]);
  expect(text!.text).toContain('The original instruction:\na red {image_num} $& hat');
  const sizes = pictures.map(async ({ image_url: { url } }) => {
    const { width, height, format } = await sharp(Buffer.from(url.split(',')[1]!, 'base64')).metadata();
    return `${format} ${width}x${height}`;
  });
  // The wide picture is halved to bring its longer side from 1536 to 768, the small one is not
  // enlarged, and both PNG files arrive as JPEG.
  expect(await Promise.all(sizes)).toEqual([...['jpeg 160x90', 'jpeg 160x90', 'jpeg 768x512', 'jpeg 40x30']]);
});

// The first three rows hold a later fault too, which fixes the order of the checks: id, mode,
// prompt, list. In the last two the model is missing: a readable picture demands a vision model,
// while an unreadable one leaves nothing to see, so a chat model would also do.
test.each([
  [{ clientRequestId: '1234', prompt: '' }, 'clientRequestId must be a UUID v4'],
  [{ mode: 'x2v', prompt: '' }, 'Invalid mode'],
  [{ prompt: ' ', imageAssetUrls: null }, 'Empty prompt'],
  [{ imageAssetUrls: null }, 'imageAssetUrls must be an array'],
  [
    { mode: 'i2v', enhanceModel: '', imageAssetUrls: ['asset://p/small.png'] },
    'Please configure a vision model in Settings for Quorvel prompt enhance',
  ],
  [
    { mode: 'i2v', enhanceModel: '', imageAssetUrls: ['asset://p/gone.png'] },
    'Please configure a vision or chat model in Settings for Quorvel prompt enhance',
  ],
])('a request with %j is refused', async (changes, error) => {
  expect(await enhance(changes as Partial<Ask>)).toEqual({ ok: false, error, code: 'invalid' });
});

test('a newer request of the window, its cancel and the time limit end a rewrite', async () => {
  // Settles only through its signal, so each result below comes from an abort and not from
  // finished work.
  const untilAborted = (_: Ask, signal: AbortSignal) =>
    new Promise<string>((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
  const aborted = { ok: false, error: 'Enhancement aborted', code: 'aborted' };
  const runner = createEnhanceRunner(untilAborted);
  const same = request();
  // All three runs carry the same id, in windows 1, 2 and 1. The third therefore replaces the
  // first, and the second goes on because its window differs.
  const [first, elsewhere, second] = [1, 2, 1].map((id) => runner.run(same, { id }));
  expect(await first).toEqual(aborted);
  // The timer wins the race only if the run in window 2 is still pending.
  expect(await Promise.race([elsewhere, sleep(0, 'runs')])).toBe('runs');
  expect(runner.cancel({ clientRequestId: 'unknown' }, { id: 1 })).toEqual({ ok: true });
  runner.cancel(same, { id: 1 });
  expect(await second).toEqual(aborted);
  // Ends the run in window 2 as well, which would otherwise hold on until its time limit.
  runner.cancel(same, { id: 2 });

  // With a limit of 1 ms and no cancel, the same rewrite is reported as late instead of aborted.
  expect(await createEnhanceRunner(untilAborted, 1).run(same, { id: 1 })).toEqual({
    ...{ ok: false, error: 'Enhancement timed out', code: 'timeout' },
  });
});

test('texts ask for the language of the screens and hold no open placeholder', () => {
  for (const mode of ['t2v', 'v2v', 'mv2v', 'i2v', 'r2v', 'rv2v', 'ads2v'] as const) {
    for (const language of ['en', 'zh'] as const) {
      const options = { mode, language, prompt: 'rain', frames: 0, imageSlots: [] };
      const { systemPrompt, userText } = buildEnhanceMessages(options);
      const whole = `${systemPrompt}\n${userText}`;
      // The prompt has no braces here, so a match could only come from a template that was not
      // filled.
      expect(whole).not.toMatch(/\{\w+\}/);
      expect(whole.includes('必须使用简体中文')).toBe(language === 'zh');
      expect(userText).toContain('rain');
      // In this mode the user text is the bare prompt; the instructions stand in the system prompt
      // alone.
      if (mode === 't2v') expect(userText).toBe('rain');
    }
  }
  expect(['zh-CN', ' Simplified Chinese', '中文', 'fr', undefined].map(normalizeEnhanceLanguage)).toEqual([
    ...['zh', 'zh', 'zh', 'en', 'en'],
  ]);
});

// A t2v reply is taken as text even when it looks like JSON. For r2v a blank rewritten_text gives
// way to prompt, a reply cut off in the middle still yields its finished string, and anything
// without a known key comes back as it was.
test.each([
  ['t2v', ' {"prompt": "a"} ', '{"prompt": "a"}'],
  ['r2v', '{"rewritten_text": " ", "prompt": "a"}', 'a'],
  ['r2v', '{"rewritten_text": "a \\"b\\"\\nc", "pro', 'a "b"\nc'],
  ['r2v', '{"other": 1}', '{"other": 1}'],
  ['r2v', 'just text', 'just text'],
] as const)('a reply to %s, %s, gives %s', (mode, reply, expected) => {
  expect(extractEnhancedPrompt(mode, reply)).toBe(expected);
});

test('frames are spread over the film', () => {
  expect([0.1, 1.5, 10].map(frameTimes)).toEqual([[0], [0.75], [2.5, 5, 7.5]]);
});
