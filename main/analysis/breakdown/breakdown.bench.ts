/*
 * Measures how fast a long film is prepared, up to the first request that reaches the model
 * gateway. A test picture of one minute is encoded and repeated into a silent film, runVudezi
 * works on it against the doubles, and the run is aborted as soon as that request arrives.
 */
import { join } from 'node:path';
import { startDoubles } from '../../../tests/doubles';
import type { Figure } from '../../../tests/figures';
import { runFfmpeg } from '../../media';
import { runVudezi } from './runVudezi';

/**
 * 660 seconds lie above the 600 from which getFrameInterval answers 10 seconds.
 */
const MINUTES = 11;

/** How long a user waits before the models are asked for the first time. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  Object.assign(process.env, doubles.env);
  const [minute, film] = [join(doubles.home, 'minute.mp4'), join(doubles.home, 'film.mp4')];
  const pictures = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=25:d=60'];
  await runFfmpeg([...pictures, '-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', minute]);
  // The loop count tells the repeats after the first pass: 10 more make 11 minutes. Copying spares
  // encoding them.
  await runFfmpeg(['-stream_loop', String(MINUTES - 1), '-i', minute, '-c', 'copy', film]);

  const run = new AbortController();
  const start = performance.now();
  const ended = runVudezi({
    id: 'bench',
    videoPath: film,
    goals: ['full'],
    model: 'vision-1',
    source: 'tool',
    signal: run.signal,
    onProgress: () => {},
  }).catch((error) => {
    // The abort below ends the run with an error that is expected; one that comes earlier must
    // fail the benchmark.
    if (!run.signal.aborted) throw error;
  });
  // The run takes part in the race so that its early failure is thrown here instead of waiting out
  // ten minutes.
  await Promise.race([doubles.gateway.waitFor({}, 1, 10 * 60_000), ended]);
  const speed = (MINUTES * 60_000) / (performance.now() - start);
  run.abort();
  await ended;
  await doubles.stop();
  return [
    {
      name: 'A silent film in 1080p is ready for the models',
      value: `${speed.toFixed(1)} times as fast as it plays`,
      aim: '10 times: half an hour in three minutes',
    },
  ];
}
