/*
 * Tests speech requests from the window to the files they leave, with ffmpeg and a small model
 * that hears certain tones as pieces of words. Recordings are therefore sums of tones at known
 * seconds, and the expected text and times follow from them. Downloads come from a local double
 * that can also refuse, redirect or stall. Each test has its own folder, with a temporary folder
 * inside it that must be empty when the test ends.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { type AnswerOf, type AskOf, type EventPayload, IPC_CHANNELS, type Requests } from '../../../bridge';
import { ipc } from '../../../platform/desktop';
import { SENSE_VOICE_MODEL_DIR_NAME } from '../../../platform/speech';
import { dataOf, makeWindow } from '../../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { writeSpeechModel } from '../../../tests/doubles/speechModel';
import { runFfmpeg } from '../../media';
import { updateSettings } from '../../settings';
import { registerAsrHandlers } from './registerAsrHandlers';
import { chunkOffsets } from './transcribeMedia';

/** What the tones say; `speech-model.tar.bz2` holds the same model. */
const TONES = { 400: '▁two', 800: '▁chief', 1600: 'tains', 3200: '好' };
/**
 * Served whole for a download that works, and cut to its first 600 bytes for one that breaks off.
 */
const PACKED = readFileSync(
  join(import.meta.dirname, '../../../tests/doubles/fixtures/speech-model.tar.bz2'),
);

let doubles: Doubles;
let folder: string;
/**
 * Reads `folder` at each call, so it may be used only once a test has begun.
 */
const at = (...path: string[]) => join(folder, ...path);
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  registerAsrHandlers();
});
beforeEach(() => {
  // Made before TMPDIR changes, so it lies in the machine's own temporary folder and the one for
  // the test lies within it.
  folder = mkdtempSync(join(tmpdir(), 'speech-'));
  const { TMPDIR } = process.env;
  // What is left behind in it would be ours.
  process.env.TMPDIR = mkdtempSync(join(folder, 'tmp-'));
  onTestFinished(() => {
    // `tmpdir()` looks at TMPDIR at each call, so the list must be taken before the variable
    // changes back. The check itself comes last: if it fails, the folder has been removed all the
    // same.
    const left = readdirSync(tmpdir());
    process.env.TMPDIR = TMPDIR;
    rmSync(folder, { recursive: true });
    expect(left).toEqual([]);
  });
});
afterAll(() => doubles.stop());

/** A window that keeps what it is told of its downloads. */
function openWindow() {
  const told: EventPayload<'asr:downloadProgress'>[] = [];
  const window = makeWindow((channel, payload) => {
    if (channel === IPC_CHANNELS.asr.onDownloadProgress) told.push(payload as (typeof told)[number]);
  });
  const ask = <C extends keyof Requests>(channel: C, payload: AskOf<C>) =>
    ipc.invoke(window, channel, payload) as Promise<AnswerOf<C>>;
  return { told, ask };
}

/** A recording in which each tone (hertz) begins at its second, 0.3 s long. */
async function record(
  name: string,
  tones: [start: number, hertz: number][],
  seconds: number,
): Promise<string> {
  const sound = tones.map(([start, hertz]) => {
    // `between` is 1 inside its span and 0 outside, which silences the tone for the rest of the
    // time. The commas are escaped because a bare one would end the filter.
    return `sin(2*PI*${hertz}*t)*between(t\\,${start}\\,${start + 0.3})`;
  });
  const wave = `aevalsrc=0.2*(${sound.join('+')}):sample_rate=16000:duration=${seconds}`;
  await runFfmpeg(['-f', 'lavfi', '-i', wave, at(name)]);
  return at(name);
}

test('a recording longer than a chunk is written down, each word once and whole', async () => {
  writeSpeechModel(at('models'), TONES);
  // The request below names no model folder, so this setting is what it falls back to.
  await updateSettings((settings) => ({ ...settings, localAsr: { modelPath: at('models') } }));
  // The recording is heard in chunks from 0 to 60 and from 58 to 70, so the tone at 59 lies in
  // both and must still be written once. The tone at 1600 stands for `tains`, which has no `▁`
  // before it and so continues the word begun at 2.
  const tones: [number, number][] = [
    [1, 400],
    [2, 800],
    [2.6, 1600],
    [59, 3200],
    [65, 400],
  ];
  const { ask } = openWindow();
  const [audioPath, outputSrtPath] = [await record('talk.mp4', tones, 70), at('documents', 'talk.srt')];
  const answer = await ask('asr:transcribe', { audioPath, outputSrtPath });
  if (!answer.success) throw new Error(answer.error);
  const { text, words, srtPath } = answer.data;
  expect(text).toBe('two chieftains好 two');
  expect(words.map(({ word, start }) => [word, Math.round(start)])).toEqual([
    ['two', 1],
    ['chieftains', 2],
    ['好', 59],
    ['two', 65],
  ]);
  expect(readFileSync(srtPath!, 'utf8')).toMatch(/^1\n00:00:0.*\ntwo chieftains\n\n2\n00:00:5.*\n好\n\n3\n/);
});

test('sound that begins later than the pictures is heard and drawn at its time', async () => {
  writeSpeechModel(at('models'), TONES);
  // The tone begins one second into a sound that is itself shifted by two, so it belongs at 3. The
  // sound ends at 5, the pictures at 8.
  const tone = 'aevalsrc=0.1*sin(2*PI*400*t)*between(t\\,1\\,1.3):sample_rate=16000:duration=3';
  const film = at('late.mp4');
  const picture = ['-f', 'lavfi', '-i', 'color=size=64x36:rate=10:duration=8'];
  await runFfmpeg([...picture, '-itsoffset', '2', '-f', 'lavfi', '-i', tone, film]);
  const { ask } = openWindow();
  const { words } = await dataOf(ask('asr:transcribe', { audioPath: film, modelPath: at('models') }));
  expect(words.map(({ word, start }) => [word, Math.round(start)])).toEqual([['two', 3]]);
  const { peaks, duration } = await dataOf(ask('asr:readWaveform', { audioPath: film }));
  // A hundred peaks a second for eight seconds: the waveform goes on, silent, to the end of the
  // film.
  expect([duration, peaks.length]).toEqual([8, 800]);
  // Peaks are measured against the loudest, which is 255, so anything above 128 belongs to the
  // tone.
  const loud = [...peaks.entries()].filter(([, peak]) => peak > 128).map(([index]) => index);
  expect([loud[0]! / 100, loud.at(-1)! / 100].map((time) => time.toFixed(1))).toEqual(['3.0', '3.3']);
});

test('a recognition that nobody wants any more ends', async () => {
  writeSpeechModel(at('models'), TONES);
  const { ask } = openWindow();
  const audioPath = await record('talk.wav', [[1, 400]], 70);
  // Not awaited, so that the cancel reaches a recognition that is still running.
  const answer = ask('asr:transcribe', { audioPath, modelPath: at('models') });
  await ask('asr:cancelTranscribe', { audioPath });
  expect(await answer).toEqual({ success: false, error: 'Recognition cancelled' });
});

test('subtitles lie beside their film; what others have written there stays', async () => {
  const { ask } = openWindow();
  const save = async (content: string) => {
    return (await dataOf(ask('asr:exportSrt', { audioPath: at('talk.final.MP4'), content }))).path;
  };
  writeFileSync(at('talk.final.srt'), 'by hand');
  // The plain name is taken by a file that this program did not write, so the first export goes to
  // `_2`. The second finds its own text there unchanged and writes over it. Once that text has
  // been changed by someone else, the file counts as theirs and the third export moves on to `_3`.
  expect(await save('one')).toBe(at('talk.final_2.srt'));
  expect(await save('two')).toBe(at('talk.final_2.srt'));
  writeFileSync(at('talk.final_2.srt'), 'corrected elsewhere');
  expect(await save('three')).toBe(at('talk.final_3.srt'));
  const texts = ['', '_2', '_3'].map((mark) => readFileSync(at(`talk.final${mark}.srt`), 'utf8'));
  expect(texts).toEqual(['by hand', 'corrected elsewhere', 'three']);
});

test('chunks overlap, and the last one reaches the end', () => {
  // A chunk lasts 60 seconds and the next begins 58 after it, which leaves two in common. At 61
  // seconds a second chunk is needed; at 130 the third runs from 116 to the end.
  expect([60, 61, 130].map(chunkOffsets)).toEqual([[0], [0, 58], [0, 58, 116]]);
});

test("without a model, or with another program's, there is an answer and nothing else breaks", async () => {
  const { ask } = openWindow();
  const transcribe = async () =>
    ask('asr:transcribe', { audioPath: await record('a.wav', [[1, 400]], 2), modelPath: at('models') });
  expect(await transcribe()).toEqual({ success: false, error: expect.stringContaining('ENOENT') });
  // The native library ends its whole process over this.
  writeSpeechModel(at('models'), TONES, { lfr_window_size: undefined });
  // The recogniser runs in a process of its own, so its end becomes an answer with the exit code
  // and the reason instead of ending the program.
  expect(await transcribe()).toEqual({
    success: false,
    error: expect.stringMatching(/^ASR worker stopped with exit code \d+: .*lfr_window_size/),
  });
});

test('the model is fetched, unpacked and ready', async () => {
  const { ask, told } = openWindow();
  const url = doubles.secureFiles.put('/model.tar.bz2', PACKED);
  const redirect = (to: string) => ({ status: 302, headers: { location: to } });
  // The request goes to `/moved` and has to follow this redirect, which stays on https, to reach
  // the archive.
  doubles.secureFiles.answer({ path: '/moved' }, redirect(url));
  const destPath = at('models');
  const answer = await ask('asr:downloadModel', { destPath, url: `${doubles.secureFiles.url}/moved` });
  expect(answer).toEqual({ success: true, data: { downloadId: expect.any(String) } });
  const { downloadId } = (answer as { data: { downloadId: string } }).data;
  // Only the last three events are certain: how many come before them depends on how long the
  // download takes. The last figure is always told again before the next phase.
  expect(told.slice(-3)).toEqual([
    { downloadId, phase: 'downloading', progress: 100 },
    { downloadId, phase: 'extracting', progress: 100 },
    { downloadId, phase: 'complete', progress: 100 },
  ]);
  expect(await ask('asr:checkEngine', { modelPath: destPath })).toMatchObject({ data: { ready: true } });
  // The list is compared exactly, so a file left over from unpacking would fail the test.
  expect(readdirSync(at('models', SENSE_VOICE_MODEL_DIR_NAME))).toEqual(['model.int8.onnx', 'tokens.txt']);
  // A hundred megabytes are unpacked, which takes its time on a busy machine.
});

// Of a refusal's text 200 letters are shown: `No ` and 197 of the 300 x. Eleven redirects are one
// more than allowed.
test.each([
  ['a refusal', { status: 404, body: `No ${'x'.repeat(300)}` }, `HTTP 404 — No ${'x'.repeat(197)}`],
  ['a refusal without words', { status: 403, body: '' }, 'HTTP 403'],
  ['an open address', { status: 302, headers: { location: 'http://files.doubles.test/a' } }, 'Only https:'],
  ['redirects without end', { status: 302, headers: { location: '/m' }, times: 11 }, 'redirects (max 10)'],
  ['half an archive', { body: PACKED.subarray(0, 600) }, ''],
])('%s says why there is no model', async (_, fault, reason) => {
  doubles.secureFiles.answer({ path: '/m' }, fault);
  const answer = await openWindow().ask('asr:downloadModel', {
    destPath: at('models'),
    url: `${doubles.secureFiles.url}/m`,
  });
  expect(answer).toEqual({ success: false, error: expect.stringContaining(reason) });
  // The folder is made before the request is sent, so it exists here, but nothing may lie in it.
  expect(readdirSync(at('models'))).toEqual([]);
});

test.each(['downloading', 'extracting'])('a cancel while %s leaves nothing', async (phase) => {
  const { ask, told } = openWindow();
  const url = doubles.secureFiles.put('/model.tar.bz2', PACKED);
  // Sends a hundred bytes and then waits without end, which holds the download in its first phase
  // until the cancel comes.
  async function* slowly() {
    yield PACKED.subarray(0, 100);
    await new Promise(() => undefined);
  }
  if (phase === 'downloading') doubles.secureFiles.answer({ path: '/model.tar.bz2' }, { body: slowly() });
  const download = ask('asr:downloadModel', { destPath: at('models'), url });
  await expect.poll(() => told.at(-1)?.phase).toBe(phase);
  // The id has to come from an event, since the download answers only when it is over.
  const { downloadId } = told[0]!;
  const cancel = () => ask('asr:cancelDownload', { downloadId });
  expect(await cancel()).toEqual({ success: true, data: { success: true } });
  // The first cancel took the download out of the list, so the second finds nothing to stop.
  expect(await cancel()).toEqual({ success: true, data: { success: false } });
  expect(await download).toEqual({ success: false, error: 'Download cancelled' });
  // If the folder were missing, the left side would be `false` and not equal the empty list. It
  // must exist and have nothing in it.
  expect(existsSync(at('models')) && readdirSync(at('models'))).toEqual([]);
});
