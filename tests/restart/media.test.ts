/*
 * Kills a program in the middle of making media and checks that the next start carries on without
 * ordering anything twice. The programs are child processes that share the test's home folder and
 * doubles, so a later one knows only what an earlier one left there. Each phase goes the same way:
 * script an answer that hangs or stays incomplete, wait until the doubles show that the phase is
 * reached, kill, start again. The last program is left to end by itself, and its output is the
 * result.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BackgroundTask } from '../../common/tasks';
import { FfmpegService } from '../../main/media';
import {
  type Doubles,
  film,
  type GatewayJob,
  holds,
  picture,
  pollAnswer,
  startDoubles,
  tone,
} from '../doubles';

let doubles: Doubles;
let project: string;
const children: ChildProcess[] = [];
beforeEach(async () => {
  doubles = await startDoubles();
  project = join(doubles.home, '.tessaloom', 'projects', 'p');
  await mkdir(join(project, 'assets', 'images'), { recursive: true });
});
afterEach(async () => {
  // Programs go before the services they talk to. `splice` also empties the list, so the next test
  // starts with none.
  for (const child of children.splice(0)) child.kill('SIGKILL');
  await doubles.stop();
});

/** Asks for these channels once the queue is open. */
function startProgram(...requests: [channel: string, payload: object][]): ChildProcess {
  const script = join(import.meta.dirname, 'mediaQueue.ts');
  const loader = new URL('../../scripts/tsx.mjs', import.meta.url).href;
  const { email, password } = doubles.hosted.user;
  // The order matters: the loader has to come before the script, and the script reads account and
  // requests by their position.
  const args = ['--import', loader, script, email, password, JSON.stringify(requests)];
  // The doubles' variables come last and win over those of the test. Output is piped for `endOf`;
  // errors go straight to the test's own.
  const child = spawn(process.execPath, args, {
    env: { ...process.env, ...doubles.env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  children.push(child);
  return child;
}

async function kill(child: ChildProcess): Promise<void> {
  child.kill('SIGKILL');
  // `kill` only sends the signal. Waiting for the exit keeps two programs from working on the same
  // files at once.
  await once(child, 'exit');
}

async function endOf(child: ChildProcess): Promise<{ answers: object[]; tasks: BackgroundTask[] }> {
  // Resolves only when the program closes its output, so use it where all work can come to an end.
  // The whole output has to be one JSON text.
  return JSON.parse(await text(child.stdout!));
}

/** The job of this order, once the gateway was asked for it by a program that started after `polls`. */
async function followedJob(part: object, polls = 0): Promise<GatewayJob> {
  // A poll proves that the program has received the job's id. Throwing makes `waitFor` try again.
  return vi.waitFor(() => {
    const job = doubles.gateway.tasks.jobs.find(({ body }) => holds(body, part));
    if (!job || job.polls <= polls) throw new Error('Not followed yet');
    return job;
  });
}

/** Half of a file, and then nothing more. */
async function* halfOf(bytes: Buffer) {
  yield bytes.subarray(0, bytes.length / 2);
  await new Promise(() => undefined);
}

/** Puts a finished file where the job says. Its first download never ends. */
function finish(job: GatewayJob, path: string, bytes: Buffer): void {
  // The file is stored whole, and the half is played for one download only, so the next program
  // gets all of it.
  const url = doubles.files.put(path, bytes);
  doubles.files.answer({ path }, { body: halfOf(bytes) });
  job.answers = [{ json: pollAnswer({ status: 'success', url }) }];
}

const running = () => pollAnswer({ status: 'running' });
/**
 * A download that was cut off leaves a file whose name begins with a dot; it does not count as a
 * result.
 */
const visible = (folder: string) => readdirSync(folder).filter((name) => !name.startsWith('.'));

test('a film and a song survive the death of the program in every phase, and are ordered once', async () => {
  const { gateway, storage, files } = doubles;
  await writeFile(join(project, 'assets', 'images', 'door.png'), await picture());
  const nodes = [
    { id: 'film', type: 'aiVideo', position: { x: 0, y: 0 }, data: { status: 'generating' } },
    { id: 'song', type: 'aiMusic', position: { x: 0, y: 0 }, data: { status: 'generating' } },
  ];
  await writeFile(join(project, 'canvas.json'), JSON.stringify({ nodes, edges: [] }));
  const [filmBytes, songBytes] = [await film(), tone(5)];
  const [isFilm, isSong] = [{ model: 'film-1' }, { model: 'ace-step-1.5' }];
  gateway.tasks.script(isFilm, running());
  gateway.tasks.script(isSong, running());

  // The film's picture goes up, the song is being made, and a film was just ordered: nobody hears the answer.
  const unheard = { method: 'POST', body: { prompt: 'unheard' } };
  // The order reaches the gateway, but no job id ever comes back.
  gateway.answer(unheard, { hang: true });
  // The film needs its picture uploaded before it can be ordered, so at the first death it has no
  // job yet.
  storage.answer({ method: 'PUT' }, { hang: true });
  const place = { projectId: 'p', width: 640, height: 480 };
  const first = startProgram(
    [
      'video:generate',
      {
        ...place,
        nodeId: 'film',
        prompt: 'a door',
        model: 'film-1',
        imageUrls: ['asset://p/images/door.png'],
      },
    ],
    [
      'ai-music:generate',
      {
        ...{ projectId: 'p', nodeId: 'song', duration: 5, bpm: 90, timesignature: '4', language: 'zh' },
        ...{ caption: 'quiet piano', lyrics: '[Verse]' },
      },
    ],
    ['video:generate', { ...place, prompt: 'unheard', model: 'film-1' }],
  );
  // One wait for each of the three orders: killing earlier would leave one of them short of its
  // phase.
  await storage.waitFor({ method: 'PUT' });
  await gateway.waitFor(unheard);
  const songJob = await followedJob(isSong);
  await kill(first);

  // The film is being made, the song arrives.
  finish(songJob, '/song.wav', songBytes);
  // Started without requests, it can only continue what the first one left.
  const second = startProgram();
  const filmJob = await followedJob(isFilm);
  await files.waitFor({ path: '/song.wav' });
  await kill(second);

  // The film arrives.
  finish(filmJob, '/film.mp4', filmBytes);
  const third = startProgram();
  await files.waitFor({ path: '/film.mp4' });
  await kill(third);

  const { tasks } = await endOf(startProgram());
  // In the order of the requests: film, song, unheard film.
  expect(tasks.map(({ status, error }) => [status, error])).toEqual([
    ['completed', undefined],
    ['completed', undefined],
    // It may be paid for, so only the user can order it again.
    ['failed', expect.stringContaining('再次生成会重新计费')],
  ]);
  // Four programs and still one job each for film and song. The unheard order made no job, and
  // having been seen once it was not repeated by a later start.
  expect(gateway.tasks.jobs).toHaveLength(2);
  expect(gateway.seen(unheard)).toHaveLength(1);
  const read = (path: string) => readFileSync(join(project, path));
  expect(read('assets/videos/film.mp4')).toEqual(filmBytes);
  expect(read('assets/audio/song.wav')).toEqual(songBytes);
  // Both nodes began as `generating`, so the results were written by programs that had not placed
  // the orders themselves.
  expect(JSON.parse(read('canvas.json').toString()).nodes).toMatchObject([
    { data: { status: 'done', resultVideoUrl: 'asset://p/videos/film.mp4' } },
    { data: { status: 'done', resultAudioPath: 'asset://p/audio/song.wav' } },
  ]);
  expect(doubles.leaks()).toEqual([]);
});

test('of a long film in three parts none is lost and none is ordered twice', async () => {
  const { gateway, storage, files } = doubles;
  const [videoPath, imagePath] = [join(doubles.home, 'walk.mp4'), join(doubles.home, 'face.png')];
  await writeFile(videoPath, await film({ seconds: 5 }));
  await writeFile(imagePath, await picture());
  // The starts 0, 1.5 and 3 give parts that end at 1.5, 3 and 4.5, all within the film's 5
  // seconds.
  const order = {
    ...{ videoPath, imagePath, prompt: 'dance', number: 1, resolution: '480p', ratio: '1:1', batchId: 'b1' },
    segments: [0, 1.5, 3].map((start) => ({ start, end: start + 1.5, enabled: true })),
  };

  // The second part is being cut and sent: nothing is ordered yet, so the user asks again.
  storage.answer({ method: 'PUT' }, {}, {}, { hang: true });
  const first = startProgram(['motionReplicate:generateBatch', order]);
  await storage.waitFor({ method: 'PUT' }, 3);
  await kill(first);
  expect(gateway.tasks.jobs).toHaveLength(0);

  // One part is being made, one arrives, one is there or about to be.
  const parts = await Promise.all(['red', 'lime', 'blue'].map((colour) => film({ colour, seconds: 1 })));
  const there = files.put('/there.mp4', parts[0]!);
  const arriving = files.put('/arriving.mp4', parts[1]!);
  files.answer({ path: '/arriving.mp4' }, { body: halfOf(parts[1]!) });
  // Scripts are used up in the order of the jobs: the first is there, the second arrives, the
  // third is still being made. That is why `jobs[2]` is the one to finish later.
  gateway.tasks.script({}, pollAnswer({ status: 'success', url: there }));
  gateway.tasks.script({}, pollAnswer({ status: 'success', url: arriving }));
  gateway.tasks.script({}, running());
  const second = startProgram(['motionReplicate:generateBatch', order]);
  await files.waitFor({ path: '/there.mp4' });
  await files.waitFor({ path: '/arriving.mp4' });
  // The two downloads say nothing about the third part; its poll shows that it has been ordered
  // too.
  await vi.waitFor(() => expect(gateway.tasks.jobs[2]?.polls).toBe(1));
  await kill(second);

  const last = files.put('/last.mp4', parts[2]!);
  gateway.tasks.jobs[2]!.answers = [{ json: pollAnswer({ status: 'success', url: last }) }];
  const { tasks } = await endOf(startProgram());
  expect(tasks.map(({ status }) => status)).toEqual(['completed', 'completed', 'completed']);
  // The batch was asked for twice under the same id, but the first time died before ordering, so
  // three parts make three jobs.
  expect(gateway.tasks.jobs).toHaveLength(3);

  const place = { batchId: 'b1', projectId: 'motion-replicate-tool', toolKind: 'motion-replicate' };
  const { answers } = await endOf(startProgram(['videoSegment:concat', place]));
  expect(answers).toMatchObject([{ success: true, mergeMode: 'copy' }]);
  const videos = join(project, '..', 'motion-replicate-tool', 'assets', 'videos');
  // Three parts and the merged film.
  expect(visible(videos)).toHaveLength(4);
  const merged = join(videos, 'batch_b1_merged.mp4');
  // Three parts of 1 second each. With a precision of 0, anything less than half a second off
  // passes.
  expect(await new FfmpegService().getDuration(merged)).toBeCloseTo(3, 0);
});
