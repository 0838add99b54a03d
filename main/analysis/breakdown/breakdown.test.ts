/*
 * Drives breakdowns from a window's request to the finished report, with real ffmpeg runs on small
 * films and doubles in place of the model gateway and the account server. beforeAll makes the
 * films, registers the handlers and opens a task queue in memory; these live on from test to test,
 * while beforeEach renews asked, fault and briefs. A test sets fault or briefs, starts a run
 * through run or ask, waits for its end and counts in asked what the models had to do. Much
 * depends on the answers an earlier run left behind, so the order of runs within a test matters.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EventPayload } from '../../../bridge';
import { NO_SPEECH_MODEL } from '../../../common/breakdown';
import { makeBrief } from '../../../common/breakdown/fixtures';
import { dialogs, ipc } from '../../../platform/desktop';
import { ask, makeWindow } from '../../../tests/askAsWindow';
import {
  type Answer,
  type ChatRequest,
  type Doubles,
  gate,
  messageText,
  startDoubles,
} from '../../../tests/doubles';
import { writeSpeechModel } from '../../../tests/doubles/speechModel';
import { supabaseAuthService } from '../../account';
import { runFfmpeg } from '../../media';
import { openMemoryDatabase } from '../../memory';
import { modelService, updateSettings } from '../../settings';
import { registerMediaTaskHandlers, taskQueueService } from '../../tasks';
import { registerVudeziHandlers } from './registerVudeziHandlers';

let doubles: Doubles;
let stop: () => Promise<void>;
/**
 * The paths are filled in by beforeAll, so they may be read inside a test but not while the tests
 * are being declared.
 */
const films = { long: '', upright: '', speaking: '' };
/**
 * Not renewed between tests: it grows over the whole file, so look for a path in it rather than
 * compare it as a whole.
 */
const allowed: string[] = [];
/** What the models were asked, in order. */
let asked: string[];
/** Stands in for the answer to a prompt. */
let fault: (prompt: string) => Answer | undefined;
/** What the model writes as briefs; the last one for good. */
let briefs: unknown[];

/**
 * The export test lives on these details: the title to be replaced, bold text that ends in a
 * full-width colon, and a picture link to a file outside the breakdown.
 */
const REPORT =
  '# 视频拉片报告：《UNKNOWN》\n\n**重点：**开头\n\n![](http://localhost:1/?path=%2Fetc%2Fhostname)';
const REFUSED: Answer = { status: 400, json: { error: { message: 'No credit' } } };
/**
 * The three kinds of prompt are told apart by phrases from prompts.ts. Whoever rewords a prompt
 * there must change these, and the replies set up in beforeAll, along with it.
 */
const isBatch = (prompt: string) => prompt.includes('批帧（');
const isReport = (prompt: string) => prompt.includes('合成最终拉片报告');
const isBrief = (prompt: string) => prompt.includes('输出 vudezi-brief.json');

const services = {
  toUrl: (path: string) => `http://localhost:2/?path=${encodeURIComponent(path)}`,
  allowFiles: (paths: string[]) => void allowed.push(...paths),
  openVudeziToolWindow: async () => {},
};

beforeAll(async () => {
  // The tests provoke failures on purpose, and their messages would bury the output.
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  for (const name of ['long', 'upright', 'speaking'] as const)
    films[name] = join(doubles.home, `${name}.mp4`);
  // Tiny pictures at 4 a second keep encoding short. The length is what counts: 130 seconds give a
  // frame every 3 seconds, 10 seconds give one every second.
  const blue = (seconds: number) => ['-f', 'lavfi', '-i', `color=blue:s=64x36:r=4:d=${seconds}`];
  await runFfmpeg([...blue(130), films.long]);
  await runFfmpeg([...blue(1), '-f', 'lavfi', '-i', 'sine=d=1', films.speaking]);
  // As phones store it.
  const lying = join(doubles.home, 'lying.mp4');
  await runFfmpeg([...blue(10), lying]);
  // Only the header is changed, so the pictures stay stored as 64x36 and a reader has to heed the
  // matrix to see 36x64.
  writeFileSync(films.upright, turned(readFileSync(lying)));

  registerVudeziHandlers(services);
  registerMediaTaskHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));

  const { gateway } = doubles;
  // Sees each request before the standing replies do. A fault that returns undefined leaves the
  // request to them; anything else is the answer.
  gateway.disturb = ({ json }) => {
    const prompt = messageText((json as ChatRequest | undefined)?.messages.at(-1)?.content);
    asked.push(prompt);
    return fault(prompt);
  };
  gateway.chat.replyAlways({ last: '合成最终拉片报告' }, { text: REPORT });
  // With two briefs the first is shifted off and the second stays for every later request, so a
  // single entry is never used up.
  gateway.chat.replyAlways({ last: '输出 vudezi-brief.json' }, () => ({
    json: briefs.length > 1 ? briefs.shift() : briefs[0],
  }));
});
afterAll(async () => {
  // The queue goes first, while the doubles that its tasks talk to are still there.
  await stop();
  await doubles.stop();
});
beforeEach(() => {
  // Counts therefore span all runs of one test, but nothing from the test before.
  asked = [];
  fault = () => undefined;
  briefs = [makeBrief()];
});

/** The same film, to be shown a quarter turned: the matrix of its track says so. */
function turned(film: Buffer): Buffer {
  // In a version 0 track header the matrix begins 44 bytes after the start of the letters tkhd: 4
  // for the name, 4 for version and flags, 20 for times, track and duration, 16 for reserved
  // fields, layer, group and volume.
  const matrix = film.indexOf('tkhd') + 44;
  // The first five of nine values, in 16.16 fixed point, where 0x10000 is 1. Zeros on the diagonal
  // with 1 and -1 beside it make the quarter turn. The buffer passed in is itself changed.
  for (const [index, value] of [0, 0x10000, 0, -0x10000, 0].entries())
    film.writeInt32BE(value, matrix + index * 4);
  return film;
}

type Progress = EventPayload<'vudezi:onProgress'>;

/** A run in the foreground: its id, and all that its window heard. */
async function run(videoPath: string, goals?: string[]): Promise<{ sessionId: string; last: Progress }> {
  const events: Progress[] = [];
  const window = makeWindow((_, event) => events.push(event as Progress));
  const request = { videoPath, goals, runMode: 'foreground', model: 'vision-1' };
  const started = await ipc.invoke(window, 'vudezi:start', request);
  // waitFor calls this again as long as it throws. A run is over when its newest event is an error
  // or carries a reportUrl; progress in between has neither.
  const last = await vi.waitFor(() => {
    const event = events.at(-1);
    if (event?.stage !== 'error' && !(event && 'reportUrl' in event)) throw new Error('Still at work');
    return event;
  });
  return { ...(started as { sessionId: string }), last };
}

/**
 * Work folders lie in the system's temporary folder, which other programs share, hence the prefix.
 * An empty list after a run shows that it cleared up, whether it succeeded or failed.
 */
const workFolders = () => readdirSync(tmpdir()).filter((name) => name.startsWith('tessaloom-vudezi'));

test('every frame is named with its time; a batch that fails leaves a hole, and the run is kept', async () => {
  fault = (prompt) => (prompt.includes('第 2 批') ? REFUSED : undefined);
  const { sessionId, last } = await run(films.long, ['hook']);
  // At one frame every 3 seconds, frame 43 comes 42 × 3 = 126 seconds after the first: 00:01
  // becomes 02:07.
  expect(asked[0]).toContain('frame_0001.jpg (00:01), frame_0002.jpg (00:04)');
  expect(asked.find((prompt) => prompt.includes('第 5 批'))).toContain('frame_0043.jpg (02:07)');
  expect(last).toMatchObject({ limitations: expect.stringMatching(/批次 2 失败：.*No credit/) });
  expect(asked.filter(isReport)).toHaveLength(1);
  expect(workFolders()).toEqual([]);

  // Without a brief too: it was paid for.
  const report = await ask('vudezi:getReport', { taskId: sessionId });
  expect(report).toMatchObject({ success: true, reportMarkdown: REPORT, videoPath: films.long });
  // The first 10 seconds at 2 pictures a second make 20.
  expect(report.success && report.hookFrameUrls).toHaveLength(20);
  expect(allowed).toContain(films.long);
  expect(await ask('vudezi:saveToTask', { sessionId })).toMatchObject({ success: true, taskId: sessionId });
});

test('an answer that breaks off is asked for again: a hole in the report is dearer', async () => {
  let isBroken = false;
  fault = (prompt) => {
    if (!isBatch(prompt) || isBroken) return undefined;
    isBroken = true;
    // The cut falls after the 8 characters of the first event, which holds no text. Nothing of the
    // answer has arrived yet, so the run itself asks again; isBroken lets the second try through.
    return { headers: { 'content-type': 'text/event-stream' }, body: 'data: {}\n\ndata: {}', cutAfter: 8 };
  };
  const { last } = await run(films.upright, ['viral']);
  expect(asked.filter(isBatch)).toHaveLength(2);
  expect(last).toMatchObject({ reportMarkdown: REPORT, limitations: expect.not.stringContaining('批次') });
});

test('an answer that breaks off in its middle is paid for: only who asks again has the hole filled', async () => {
  // One event with real text. It is plain ASCII, so its length counts characters and bytes alike,
  // and the cut comes exactly between the two events.
  const half = `data: ${JSON.stringify({ choices: [{ delta: { content: 'A blue' } }] })}\n\n`;
  const headers = { 'content-type': 'text/event-stream' };
  fault = (prompt) =>
    prompt.includes('第 2 批') ? { headers, body: `${half}${half}`, cutAfter: half.length } : undefined;
  const { last } = await run(films.long, ['viral']);
  expect(last).toMatchObject({ reportMarkdown: REPORT, limitations: expect.stringContaining('批次 2') });
  const batches = asked.filter(isBatch).length;
  // Text had arrived before the break, so the run does not repeat the request by itself.
  expect(asked.filter((prompt) => prompt.includes('第 2 批'))).toHaveLength(1);

  const wish = { videoPath: films.long, goals: ['viral' as const], model: 'vision-1' };
  const again = await ask('vudezi:start', { ...wish, runMode: 'background' });
  if (!again.success || again.mode !== 'background') throw new Error('Not in the background');
  expect((await endOf(again.taskId)).status).toBe('completed');
  // Starting again asks for the missing batch alone and takes the others from the earlier run. The
  // fault is still in place, so the hole remains.
  expect(asked.filter(isBatch)).toHaveLength(batches + 1);

  fault = () => undefined;
  expect((await run(films.long, ['viral'])).last).toMatchObject({
    reportMarkdown: REPORT,
    limitations: expect.not.stringContaining('批次'),
  });
  expect(asked.filter(isBatch)).toHaveLength(batches + 2);
  // Each of the three runs had a report written, since the material may have changed with the
  // batch.
  expect(asked.filter(isReport)).toHaveLength(3);
});

test('when nothing of a film could be seen, no report is made up', async () => {
  fault = (prompt) => (isBatch(prompt) ? REFUSED : undefined);
  const { sessionId, last } = await run(films.upright);
  expect(last).toMatchObject({ stage: 'error', error: expect.stringContaining('No credit') });
  expect(asked.filter(isReport)).toEqual([]);
  expect(workFolders()).toEqual([]);
  // A run that yields nothing leaves no session folder either.
  expect(existsSync(join(doubles.home, '.tessaloom/vudezi', sessionId))).toBe(false);
});

test('a brief is mended where the film tells better, and asked for once more where it does not', async () => {
  const [beat] = makeBrief().beats;
  // A small overshoot is mended: 10.6 seconds become the 10 of the film, and the one beat then
  // covers all of it, so its share becomes 1.
  const rounded = { ...beat, endSec: 10.6, durationRatio: 0.3 };
  // 25 seconds in a film of 10 is too far off to mend, so this brief is sent back with its error.
  const faulty = makeBrief({ beats: [{ ...beat!, endSec: 25 }] });
  briefs = [faulty, { ...makeBrief(), source: {}, beats: [rounded] }];
  const { sessionId, last } = await run(films.upright, ['full']);
  expect(last).toMatchObject({
    brief: {
      source: { fileName: 'upright.mp4', aspectRatio: '9:16', resolution: '36x64' },
      beats: [{ endSec: 10, durationRatio: 1 }],
    },
  });
  expect(asked.find(isReport)).toContain('36×64（竖屏）');
  expect(asked.filter(isBrief)[1]).toContain('endSec 25 exceeds source.durationSec 10');
  const listed = await ask('vudezi:listImportable');
  // toMatchObject also compares the length of arrays: none of the runs from earlier tests may be
  // listed.
  expect(listed).toMatchObject({ tasks: [{ taskId: sessionId, videoName: 'upright.mp4' }] });

  // The only entry is given for both requests, so the second try fails too. The run still ends
  // with its report, and the error moves to the limitations.
  briefs = [faulty];
  const without = (await run(films.upright, ['full'])).last;
  expect(without).toMatchObject({
    reportMarkdown: REPORT,
    limitations: expect.stringContaining('endSec 25'),
  });
  expect(without).not.toHaveProperty('brief.version');

  // Nobody could try this run again: its report is kept.
  fault = (prompt) => (isBrief(prompt) ? REFUSED : undefined);
  expect((await run(films.upright, ['full'])).last).toMatchObject({
    reportMarkdown: REPORT,
    limitations: expect.stringContaining('No credit'),
  });
});

test('a run that fails late is repeated behind the last answer, and begins anew after a report', async () => {
  fault = (prompt) => (isReport(prompt) ? REFUSED : undefined);
  expect((await run(films.upright, ['viral'])).last).toMatchObject({ stage: 'error' });
  const batches = asked.filter(isBatch).length;
  fault = () => undefined;
  expect((await run(films.upright, ['viral'])).last).toMatchObject({ reportMarkdown: REPORT });
  // The count has not risen: the repeated run used the batch answers of the failed one and asked
  // for the report only.
  expect(asked.filter(isBatch)).toHaveLength(batches);
  await run(films.upright, ['viral']);
  // The run before ended in a report without a hole, so nothing is reused and the batches are
  // asked for a second time.
  expect(asked.filter(isBatch)).toHaveLength(2 * batches);
});

test('a run whose window was closed or loaded anew is followed by whoever asks for the same', async () => {
  // Holds back the batch answers until open is called. The run cannot finish before all the
  // windows below have asked for it.
  const seen = gate();
  const said = { choices: [{ delta: { content: '一片蓝色' }, finish_reason: 'stop' }] };
  fault = (prompt) =>
    isBatch(prompt)
      ? {
          delay: seen.opened,
          headers: { 'content-type': 'text/event-stream' },
          body: `data: ${JSON.stringify(said)}\n\n`,
        }
      : undefined;
  const wish = { videoPath: films.upright, goals: ['diagnosis'], runMode: 'foreground', model: 'vision-1' };
  const events: Progress[] = [];
  const windows = [
    { ...makeWindow(), isDestroyed: () => true },
    makeWindow((_, event) => events.push(event as Progress)),
  ];
  // The elements are awaited one after the other, so the closed window starts the run and the two
  // later requests find it under way.
  const [first] = [
    (await ipc.invoke(windows[0]!, 'vudezi:start', wish)) as { sessionId: string },
    await ipc.invoke(windows[1]!, 'vudezi:start', wish),
    await ipc.invoke(windows[1]!, 'vudezi:start', { ...wish, runMode: 'background' }),
  ];
  // It was given up before its start was answered.
  await ask('vudezi:cancel', { sessionId: first.sessionId });
  seen.open();
  await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ reportMarkdown: REPORT }));
  // One report for three requests shows that they shared a run, and that the cancelling of the
  // first did not end it for the others.
  expect(asked.filter(isReport)).toHaveLength(1);
});

/**
 * An earlier test uses this too, which works because test bodies run after the whole module has
 * been evaluated. A task that is not found counts as still at work.
 */
const endOf = (id: string) =>
  vi.waitFor(() => {
    const task = taskQueueService.getTaskById(id);
    if (task?.status !== 'failed' && task?.status !== 'completed') throw new Error('Still at work');
    return task;
  });

test('a background run that fails late is retried behind the last answer', async () => {
  // The beat must reach the end of this film, 130 seconds, where the other tests have one of 10.
  briefs = [makeBrief({ beats: [{ ...makeBrief().beats[0]!, endSec: 130 }] })];
  fault = (prompt) => (isReport(prompt) ? REFUSED : undefined);
  // Without a runMode the run goes to the background.
  const started = await ask('vudezi:start', { videoPath: films.long, goals: ['full'], model: 'vision-1' });
  if (!started.success || started.mode !== 'background') throw new Error('Not in the background');
  expect(await endOf(started.taskId)).toMatchObject({
    status: 'failed',
    error: expect.stringContaining('No credit'),
  });
  fault = () => undefined;
  const retried = await ask('mediaTask:retry', { taskId: started.taskId });
  if (!retried.success) throw new Error(retried.error);
  expect(await endOf(retried.taskId)).toMatchObject({ status: 'completed', result: { hasBrief: true } });
  // The long film has five batches; the failed run and its retry together asked for no more than
  // those.
  expect(asked.filter(isBatch)).toHaveLength(5);
});

test('started again from its window, a failed run goes on behind the last answer, there or in the background', async () => {
  const wish = { videoPath: films.upright, goals: ['mimic' as const], model: 'vision-1' };
  const inBackground = async () => {
    const started = await ask('vudezi:start', { ...wish, runMode: 'background' });
    if (!started.success || started.mode !== 'background') throw new Error('Not in the background');
    return (await endOf(started.taskId)).status;
  };
  fault = (prompt) => (isReport(prompt) ? REFUSED : undefined);
  await run(wish.videoPath, wish.goals);
  // As after a restart.
  registerVudeziHandlers(services);
  const batches = asked.filter(isBatch).length;
  // One after the other: the second failure shows that a failed repeat does not lose the kept
  // answers either.
  expect([await inBackground(), await inBackground()]).toEqual(['failed', 'failed']);
  fault = () => undefined;
  expect((await run(wish.videoPath, wish.goals)).last).toMatchObject({ reportMarkdown: REPORT });
  expect(asked.filter(isBatch)).toHaveLength(batches);

  // There is a report: whoever asks now wants another one.
  expect(await inBackground()).toBe('completed');
  expect(asked.filter(isBatch)).toHaveLength(2 * batches);
});

test('after a sign-in the gateway of the account is asked for its own models', async () => {
  const seer = { model_id: 'seer', display_name: 'Seer', type: 'vision', tags: [], sort_order: 1 };
  doubles.hosted.table('ai_models').set([{ ...seer, enabled: true }]);
  // Everything is refused, so the task fails and leaves something to retry after the sign-in.
  fault = () => REFUSED;
  const wish = { videoPath: films.upright, model: 'vision-1', runMode: 'background' } as const;
  const started = await ask('vudezi:start', wish);
  if (!started.success || started.mode !== 'background') throw new Error('Not in the background');
  await endOf(started.taskId);

  fault = () => undefined;
  const { email, password } = doubles.hosted.user;
  await supabaseAuthService.login(email, password);
  await modelService.fetchModels();
  // Marks where the retry begins, so that requests of the failed run with vision-1 are not
  // counted.
  const before = doubles.gateway.requests.length;
  const retried = await ask('mediaTask:retry', { taskId: started.taskId });
  if (!retried.success) throw new Error(retried.error);
  expect(await endOf(retried.taskId)).toMatchObject({ status: 'completed' });
  const models = doubles.gateway.requests.slice(before).map(({ json }) => (json as ChatRequest).model);
  expect(models).toContain('seer');
  expect(models).not.toContain('vision-1');
  // The account service is shared by the whole file; later tests expect to be signed out.
  await supabaseAuthService.logout();
});

test('what is said reaches the report line by line, with its times', async () => {
  const srt = join(doubles.home, 'lines.srt');
  const lines = [
    '1\n00:00:01,000 --> 00:00:02,500\n<i>Hello</i>',
    '2\n00:00:04,000 --> 00:00:06,000\nBye\nnow',
  ];
  writeFileSync(srt, lines.join('\n\n'));
  const film = join(doubles.home, 'subtitled.mp4');
  await runFfmpeg(['-i', films.long, '-i', srt, '-t', '10', '-c:v', 'copy', '-c:s', 'mov_text', film]);
  await run(film, ['hook']);
  // Hours of 00 and milliseconds are dropped, so 00:00:02,500 becomes 00:02. Markup goes, but a
  // line break within an entry stays.
  expect(asked.find(isReport)).toContain('[00:01-00:02] Hello\n[00:04-00:06] Bye\nnow\n');
});

test('a film that speaks is refused at once while there is no speech model, and heard when there is', async () => {
  expect(await ask('vudezi:start', { videoPath: films.speaking })).toMatchObject({
    success: false,
    code: NO_SPEECH_MODEL,
    error: expect.stringContaining('本地语音识别'),
  });
  const modelPath = join(doubles.home, 'speech');
  // The sine filter of ffmpeg sounds at 440 Hz unless told otherwise; the model double hears that
  // tone as this word.
  writeSpeechModel(modelPath, { 440: '▁Hello' });
  await updateSettings((settings) => ({ ...settings, localAsr: { modelPath } }));
  await run(films.speaking, ['hook']);
  expect(asked.find(isReport)).toMatch(/\n\[00:00-00:0\d\] Hello\n/);
});

test('a Word document has the pictures of its breakdown, and no other file of this computer', async () => {
  const { last } = await run(films.upright, ['hook']);
  const hookFrameUrls = 'hookFrameUrls' in last ? last.hookFrameUrls!.slice(0, 3) : [];
  const target = join(doubles.home, 'report');
  writeFileSync(`${target}.docx`, 'An earlier one, of which the dialog knows nothing.');
  let offered: string | undefined;
  const restore = dialogs.useChooser(async ({ defaultPath }) => {
    offered = defaultPath;
    return [target];
  });
  // The address has the form that toUrl gives and the file exists, yet it is no picture of this
  // breakdown.
  const foreign = `http://localhost:2/?path=${encodeURIComponent(join(doubles.home, 'lying.mp4'))}`;
  const markdown = `${REPORT}\n\n![](${foreign})`;
  const exported = await ask('vudezi:exportReport', { markdown, hookFrameUrls, videoName: 'my clip.mp4' });
  restore();
  // The chosen name lacked its ending. With .docx added it meets the existing file, so a number is
  // put in rather than overwriting it.
  expect(exported).toEqual({ success: true, path: `${target} (2).docx` });
  expect(offered).toMatch(/^\d{4}-\d\d-\d\d-my clip-拉片报告\.docx$/);
  const parts = unzipSync(readFileSync(`${target} (2).docx`));
  const text = new TextDecoder().decode(parts['word/document.xml']);
  // Exactly the three hook frames: neither the link in REPORT nor the foreign one became a
  // picture.
  expect(text.match(/<w:drawing>/g)).toHaveLength(3);
  expect(text).toContain('视频拉片报告：《my clip》');
  // Under the plain CommonMark rule, closing asterisks between punctuation and a letter do not end
  // bold text, which is common in Chinese; here the words must be bold all the same.
  expect(text).toMatch(/<w:b\/>.{0,80}重点：/);
});
