/*
 * Builds a film for measuring as a folder with generated media and an index.html that plays them.
 * ffmpeg draws the clips and the tone from its own sources, so no input files are needed, but the
 * page loads GSAP from the network. The length of a clip is worked out once and used for files,
 * attributes and animation, which keeps pictures and captions in step.
 */
import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

/**
 * Rejects when ffmpeg fails, so no page is written for media that could not be made.
 */
const run = promisify(execFile);

/** Writes a 1920×1080 film of five video clips with moving captions, a title and music. */
export async function makeFilmWithClips(folder: string, seconds: number): Promise<void> {
  // Creates the film's folder along with assets; ffmpeg would not create either.
  await mkdir(join(folder, 'assets'), { recursive: true });
  // Ten seconds give clips of 2, starting at 0, 2, 4, 6 and 8. The captions grow for this length
  // less 0.5, so the film has to last longer than 2.5 seconds.
  const clip = seconds / 5;
  const sources = ['testsrc2', 'mandelbrot', 'testsrc2', 'rgbtestsrc', 'mandelbrot'];
  // The clips are made at the same time, each into a file of its own number. Hue turns by 60
  // degrees a clip, so sources used twice look different, and each file runs half a second longer
  // than it is shown.
  await Promise.all(
    sources.map((source, index) =>
      run('ffmpeg', [
        ...['-v', 'error', '-y', '-f', 'lavfi', '-i', `${source}=size=1920x1080:rate=30`],
        ...['-vf', `hue=h=${index * 60},noise=alls=3:allf=t`, '-t', String(clip + 0.5)],
        ...[
          '-c:v',
          'libx264',
          '-preset',
          'ultrafast',
          '-pix_fmt',
          'yuv420p',
          join(folder, 'assets', `clip-${index}.mp4`),
        ],
      ]),
    ),
  );
  // The tone has no end of its own; -t cuts it to the length of the film.
  await run('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', 'sine=frequency=220:sample_rate=48000'],
    ...['-t', String(seconds), join(folder, 'assets', 'music.wav')],
  ]);
  const videos = sources.map(
    (_, index) =>
      `<video id="v${index}" class="clip" muted playsinline src="assets/clip-${index}.mp4" ` +
      `data-start="${index * clip}" data-duration="${clip}" data-track-index="0"></video>`,
  );
  // Same start and length as the video of that number, but on another track, as both show at once.
  const captions = sources.map(
    (_, index) =>
      `<div id="c${index}" class="clip caption-group" data-start="${index * clip}" data-duration="${clip}" ` +
      `data-track-index="2"><span class="caption-text">Caption number ${index + 1} of the film</span></div>`,
  );
  // The clip length is filled in here, while index is counted in the page. With clips of 2
  // seconds, the second caption rises from 2 to 2.5 and grows until 4. The timeline is paused, so
  // it moves only when its time is set from outside, and it is registered under the same name as
  // data-composition-id.
  await writeFile(
    join(folder, 'index.html'),
    `<!doctype html>
<html><head><meta charset="utf-8"><script src="https://cdn.jsdelivr.net/npm/gsap@3.14.2/dist/gsap.min.js"></script>
<style>
body { margin: 0; background: #000; font-family: sans-serif; }
video { position: absolute; inset: 0; width: 1920px; height: 1080px; object-fit: cover; }
.caption-group { position: absolute; bottom: 90px; width: 1920px; text-align: center; }
.caption-text { font-size: 72px; font-weight: 700; color: #fff; text-shadow: 0 4px 16px #000; }
</style></head><body>
<div id="root" data-composition-id="clips" data-start="0" data-duration="${seconds}" data-width="1920" data-height="1080">
${[...videos, ...captions].join('\n')}
<audio id="music" src="assets/music.wav" data-start="0" data-duration="${seconds}" data-volume="0.2" data-track-index="20"></audio>
<script>
window.__timelines = window.__timelines || {};
const tl = gsap.timeline({ paused: true });
document.querySelectorAll(".caption-text").forEach((text, index) => {
  tl.from(text, { y: 60, opacity: 0, duration: 0.5, display: "inline-block" }, ${clip} * index);
  tl.to(text, { scale: 1.15, duration: ${clip} - 0.5 }, ${clip} * index + 0.5);
});
window.__timelines["clips"] = tl;
</script></div></body></html>
`,
  );
}
