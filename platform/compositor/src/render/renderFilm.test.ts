/*
 * Runs the program's render command on small pages written into workspaces made for each test,
 * then decodes the finished film and checks single pixels and sound samples against values worked
 * out from the page. Most pages are 64 by 48 with boxes of 16 pixels, so a point such as (8, 24)
 * is the middle of the box in the first column and second row. At ten frames a second, frame 13
 * shows the time 1.3 s, which is how the frame numbers in the checks are to be read. The tests run
 * concurrently, so each keeps to folders of its own.
 */
import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg, makeWorkspace, program, readFilm, readSound } from '../../test/program';

/**
 * The black ground makes a place with nothing on it read as dark. Boxes are placed absolutely, so
 * a test moves one to its column and row with `left` and `top` alone.
 */
const film = (duration: number, body: string, size = 'data-width="64" data-height="48"') => `<!doctype html>
<html><head><style>body{background:#000} .box{position:absolute;width:16px;height:16px}</style></head><body>
<div id="root" data-composition-id="film" data-start="0" data-duration="${duration}" ${size}>${body}</div></body></html>`;

/** Makes the film of a folder, ten frames a second. */
async function render(folder: string, ...options: string[]): Promise<string> {
  // The name is fixed, so a second render of the same folder would replace the first. Tests that
  // need several films from one folder name their outputs themselves.
  const output = join(folder, 'film.mp4');
  const args = ['render', '--fps', '10', '--output', output, ...options];
  const { code, stderr } = await program.run(folder, args);
  // Both values are compared at once, so a failing render shows its message next to its code. A
  // render that succeeds but prints to the error stream fails here too.
  expect({ code, stderr }).toEqual({ code: 0, stderr: '' });
  return output;
}

// One page is rendered three times, with different numbers of processes and with another engine,
// and the films must agree. Then single frames are checked against the times that the page gives.
test.concurrent('a frame depends on its time alone, whoever draws it', async () => {
  // Column by column: a clip from 0.3 s, a timeline, a CSS animation, chance, an animation frame, the clock,
  // tweens that overlap, an animated drawing.
  const folder = makeWorkspace(
    film(
      3,
      `<script src="https://cdn.example/gsap@3/gsap.min.js" integrity="sha384-x"></script>
<style>@keyframes fade{from{opacity:0}to{opacity:1}}</style>
<div class="box clip" id="a" data-start="0.3" data-duration="0.4" style="left:0;background:#f00"></div>
<div class="box" id="b" style="left:0;top:16px;background:#0f0"></div>
<div class="box" style="left:16px;background:#fff;animation:fade 3s linear both"></div>
<div class="box" id="d" style="left:32px"></div><div class="box" id="e" style="left:32px;top:16px"></div>
<div class="box" id="f" style="left:48px;background:#fff"></div>
<svg class="box" style="left:48px;top:32px"><rect width="16" height="16" fill="#fff"><animate attributeName="opacity" from="0" to="1" dur="3s"/></rect></svg>
<script>
const tl = gsap.timeline({ paused: true });
tl.set("#b", { opacity: 0.5 }, 0);
tl.to("#b", { top: 32, duration: 0.1 }, 1);
tl.set("#a", { visibility: "visible" }, 0);
tl.to("#f", { opacity: 0, duration: 2, ease: "none" }, 0).to("#f", { opacity: 1, duration: 1, ease: "none" }, 0.5);
window.__timelines = { film: tl };
const draw = () => {
  d.style.background = "hsl(" + Math.floor(Math.random() * 360) + " 100% 50%)";
  e.style.background = performance.now() < 1500 ? "#00f" : "#ff0";
  requestAnimationFrame(draw);
};
requestAnimationFrame(draw);
</script>`,
    ),
  );
  // Twenty frames a second here, not ten: a frame lasts 0.05 s, so frame 6 is 0.3 s and frame 30
  // is 1.5 s.
  const make = async (name: string, env: NodeJS.ProcessEnv) => {
    const output = join(folder, name);
    const { code, stderr } = await program.run(folder, ['render', '--fps', '20', '--output', output], env);
    expect({ code, stderr }).toEqual({ code: 0, stderr: '' });
    return output;
  };
  // The three renders share a folder at the same time. Their names must differ, since the
  // unfinished file and the search for leftovers both go by the stem of the output.
  const [alone, together, screenshots] = await Promise.all([
    make('alone.mp4', { ZERAVURARUS_PROCESSES: '1' }),
    make('together.mp4', { ZERAVURARUS_PROCESSES: '3' }),
    make('screenshots.mp4', { ZERAVURARUS_PROCESSES: '2', ZERAVURARUS_ENGINE: 'screenshots' }),
  ]);
  // Compared byte by byte, so neither the pictures, nor their order, nor the encoding may depend
  // on how many processes draw.
  expect(readFileSync(alone).equals(readFileSync(together))).toBe(true);

  // 3 s at 20 frames a second make 60 frames, 0 to 59.
  const shown = readFilm(alone, 64, 48);
  expect(shown.frames).toBe(60);
  const isRed = (frame: number) => shown.pixel(frame, 8, 8)[0]! > 200;
  // The clip lasts from 0.3 s to 0.7 s, frames 6 to 13: its start belongs to it, its end does not.
  // Frame 5 stays dark although the timeline sets the clip visible from 0 on, so a tween cannot
  // show a clip before its time.
  expect([5, 6, 13, 14].map(isRed)).toEqual([false, true, true, false]);
  // Set at 0 in a paused timeline, and moved away by 1.1 s.
  expect(shown.pixel(0, 8, 24)[1]).toBeGreaterThan(90);
  // Green at half opacity over black gives about 128. The bounds of 90 and 170 tell it from a box
  // that is missing and from one at full strength.
  expect(shown.pixel(0, 8, 24)[1]).toBeLessThan(170);
  // Frame 22 is 1.1 s. The box has gone from top 16 to top 32, so row 20, which it covered before,
  // is black again.
  expect(shown.pixel(22, 8, 20)[1]).toBeLessThan(40);
  // Half of the 3 s fade has passed at 1.5 s: white at opacity 0.5 over black is about 128.
  expect(Math.abs(shown.pixel(30, 24, 8)[0]! - 128)).toBeLessThan(12);
  // The script paints blue while the clock is below 1500 ms. Frame 29 is 1450 ms and frame 30 is
  // 1500 ms, so the page's clock must show the time of the film and not that of the machine.
  expect([29, 30].map((frame) => shown.pixel(frame, 40, 24)[2]! > 200)).toEqual([true, false]);

  // Two engines need not give equal bytes, so the second film is only compared at points. The one
  // at (40, 8) has a colour drawn by chance, which agrees only if both renders get the same random
  // numbers.
  const other = readFilm(screenshots, 64, 48);
  for (const frame of [0, 6, 13, 22, 30, 59]) {
    for (const [x, y] of [
      [8, 8],
      [8, 24],
      [24, 8],
      [40, 8],
      [40, 24],
      [56, 8],
      [56, 40],
    ] as const) {
      // The greatest difference in any one channel counts, so a wrong hue cannot hide behind a
      // good average.
      const [one, two] = [shown.pixel(frame, x, y), other.pixel(frame, x, y)];
      expect(Math.max(...one.map((value, index) => Math.abs(value - two[index]!)))).toBeLessThan(24);
    }
  }
});

// The root is half clear and has a transition on everything. If showing the page after loading set
// that transition off, the first frame would have another grey than the last.
test.concurrent('a page is hidden while it loads, and whole in its first frame', async () => {
  const style = '<style>html{opacity:0.5;transition:all 1s}</style>';
  const shown = readFilm(await render(makeWorkspace(film(0.5, style))), 64, 48);
  // Black at half opacity over white is about 128, and a precision of -1 allows less than 5 either
  // way. Frames 0 and 4 are the first and the last of 0.5 s.
  for (const frame of [0, 4]) expect(shown.pixel(frame, 8, 8)[0]).toBeCloseTo(128, -1);
});

test.concurrent('CSS animations and transitions count from the moment they begin', async () => {
  // Above: a clip's own, one that a script starts, a transition, and one that a tween overrules.
  // In the middle: before and after an element, one soon after the other, and an animation that rests at first.
  // Below: clips whose every change takes its time, which their entrance and their end must not.
  const folder = makeWorkspace(
    film(
      3,
      `<script src="gsap.min.js"></script><style>
@keyframes fade{from{opacity:0}to{opacity:1}} .box{background:#fff} .fades{animation:fade 1s linear both}
#c,#d{transition:opacity 1s linear} .gone{opacity:0}
#e,#h{background:none} #e::before,#e::after,#h::before{content:"";position:absolute;width:16px;height:16px;background:#fff}
#e::before,#e::after{opacity:0;transition:opacity 1s linear} #e::after{left:16px} .one::before,.two::after{opacity:1 !important}
#f{animation-play-state:paused} #f.runs{animation-play-state:running} #g,#h::before,#i b{transition:all 1s}</style>
<div class="clip" id="a" data-start="1" data-duration="1.5"><div class="box fades"></div></div>
<div class="box" id="b" style="left:16px"></div>
<div class="box" id="c" style="left:32px"></div><div class="box" id="d" style="left:48px"></div>
<div class="box" id="e" style="top:16px"></div><div class="box fades" id="f" style="top:16px;left:32px"></div>
<div class="box clip" id="g" data-start="1" data-duration="1" style="top:32px"></div>
<div class="box clip" id="h" data-start="1" data-duration="1" style="top:32px;left:16px"></div>
<div class="clip" id="i" data-start="1" data-duration="1"><b class="box" style="top:32px;left:32px"></b></div><script>
const tl = gsap.timeline({ paused: true });
tl.set("#b", { className: "box fades" }, 1).set("#c", { className: "box gone" }, 1);
tl.to("#d", { opacity: 0, duration: 1, ease: "none" }, 1);
tl.set("#e", { className: "box one" }, 1).set("#e", { className: "box one two" }, 1.1);
tl.set("#f", { className: "box fades runs" }, 1);
window.__timelines = { film: tl };
</script>`,
    ),
  );
  const shown = readFilm(await render(folder), 64, 48);
  // Brightness in quarters: 0 is dark, 128 / 64 = 2 is half, and 255 / 64 rounds to 4.
  const light = (x: number, y: number, frames: number[]) =>
    frames.map((frame) => Math.round(shown.pixel(frame, x, y)[0]! / 64));
  // The frames are 0.5, 1.5 and 2.4 s, and the changes begin at 1 s. The clip is absent, then half
  // faded in, then whole. The second box is white until its class starts the fade from nothing.
  // The last one has a transition as well as a tween, and must show the tween's value of one half
  // without lagging behind it.
  expect([8, 24, 40, 56].map((x) => light(x, 8, [5, 15, 24]))).toEqual([
    [0, 2, 4],
    [4, 2, 4],
    [4, 2, 0],
    [4, 2, 0],
  ]);
  // The second pseudo-element begins at 1.1 s, so at 1.5 s it has an opacity of 0.4: 102 / 64
  // still rounds to 2. The third box rests at the start of its fade, and so is dark, until its
  // class lets the animation run.
  expect([8, 24, 40].map((x) => light(x, 24, [5, 15, 24]))).toEqual(Array(3).fill([0, 2, 4]));
  // These clips last from 1 s to 2 s, frames 10 to 19. They must be fully there in frame 10 and
  // fully gone in frame 20, although a transition of 1 s applies to every change in them.
  expect([8, 24, 40].map((x) => light(x, 40, [9, 10, 19, 20]))).toEqual(Array(3).fill([0, 4, 4, 0]));
});

test.concurrent('videos show the very picture of each time, sounds come when and as loud as told', async () => {
  const folder = makeWorkspace(
    film(
      3,
      `<video class="clip" id="v" muted src="assets/steps.mp4" data-start="0.5" data-duration="2.5" data-source-start="0.4" style="position:absolute;left:0;width:32px;height:48px;object-fit:cover"></video>
<video muted loop src="assets/clear.webm" style="position:absolute;left:32px;width:32px;height:48px;object-fit:fill"></video>
<audio src="assets/tone.wav" data-start="1" data-duration="1" data-volume="0.5"></audio>
<audio src="assets/tone.wav" data-start="2.5"></audio>
<audio id="fades" src="assets/tone.wav" data-start="0" data-duration="0.9" data-volume="0.8"></audio>
<script src="gsap.min.js"></script><script>
window.__timelines = { film: gsap.timeline({ paused: true }).to("#fades", { volume: 0, duration: 0.4, ease: "none" }, 0.2) };
</script>
<style>body{background:#00f}</style>`,
    ),
  );
  mkdirSync(join(folder, 'assets'));
  const asset = (name: string) => join(folder, 'assets', name);
  // Ten steps a second, each 20 lighter than the one before; then one that is half clear.
  ffmpeg(
    ...[
      '-f',
      'lavfi',
      '-i',
      'color=black:s=64x48:r=10:d=1.2,format=gray,geq=lum=N*20',
      '-pix_fmt',
      'yuv420p',
    ],
    ...['-c:v', 'libx264', '-qp', '1', '-g', '5', asset('steps.mp4')],
  );
  // Red and opaque in rows 0 to 23, clear below. The file lasts 0.5 s, so in a film of 3 s the
  // looping video has to begin again several times.
  ffmpeg(
    ...[
      '-f',
      'lavfi',
      '-i',
      'color=red:s=64x48:r=10:d=0.5,format=yuva420p,geq=lum=81:cb=90:cr=240:a=if(lt(Y\\,24)\\,255\\,0)',
    ],
    ...['-c:v', 'libvpx-vp9', '-auto-alt-ref', '0', asset('clear.webm')],
  );
  // A tone of 440 Hz with a peak of 0.5. The peaks expected below are this 0.5 times the volume of
  // the element.
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(880*PI*t):s=44100:d=3', asset('tone.wav'));

  const output = await render(folder, '--quality', 'high');
  const shown = readFilm(output, 64, 48);
  // The clip starts at 0.5 s and 0.4 s into its file. Frame 9 is therefore 0.9 - 0.5 + 0.4 = 0.8 s
  // in the file, step 8, with a brightness of 160. Frame 12 reaches step 11, the last of the
  // twelve.
  const light = [5, 6, 9, 12, 13, 29].map((frame) => shown.pixel(frame, 16, 24)[1]!);
  // 0.4 s into the file at the start; after its end the last picture stays.
  const wanted = [4, 5, 8, 11, 11, 11].map((step) => step * 20);
  // Steps are 20 apart, so a tolerance of 6 cannot take one picture for its neighbour. Only
  // differences that are too great are kept, and a failure lists them.
  expect(
    light.map((value, index) => Math.abs(value - wanted[index]!)).filter((difference) => difference > 6),
  ).toEqual([]);
  // At 0.2 s the clip has not begun, and the blue page shows in its place.
  expect(shown.pixel(2, 16, 24)[2]).toBeGreaterThan(200);
  // Red above, and the blue page through the clear half below. Frames 9 and 29 lie beyond the 0.5
  // s of the file, so they also show that it loops.
  expect(
    [0, 9, 29].map((frame) => [shown.pixel(frame, 48, 8)[0]! > 200, shown.pixel(frame, 48, 40)[2]! > 200]),
  ).toEqual([
    [true, true],
    [true, true],
    [true, true],
  ]);

  const values = readSound(output);
  // Takes seconds and finds the loudest sample between them; the film's sound has 48,000 values a
  // second.
  const peak = (from: number, to: number) => Math.max(...values.subarray(from * 48000, to * 48000));
  expect(values.length / 48000).toBeCloseTo(3, 1);
  // In order: 0.5 at volume 0.8; half of that at 0.4 s, midway through the tween from 0.2 s to 0.6
  // s; silence after it; 0.5 at volume 0.5; the gap from 2 s to 2.5 s; and the tone without a
  // volume, at full strength. Rounding to steps of 0.05 leaves room for what the encoding changes.
  expect(
    [peak(0.05, 0.15), peak(0.39, 0.41), peak(0.65, 0.9), peak(1.1, 1.9), peak(2.1, 2.4), peak(2.6, 2.9)].map(
      (value) => Math.round(value * 20) / 20,
    ),
  ).toEqual([0.4, 0.2, 0, 0.25, 0, 0.5]);
});

test.concurrent('recordings of every kind keep their times', async () => {
  const folder = makeWorkspace(
    film(
      3,
      `<style>video{position:absolute;top:0;width:16px;height:48px;object-fit:fill}</style>
<video muted src="slides.mp4" data-start="0" data-source-start="1.5"></video>
<video src="late.mkv" data-start="0" style="left:16px"></video>
<video muted src="late.mkv" data-start="0" data-source-start="60" style="left:32px"></video>`,
    ),
  );
  // One picture for each colour, a second long, joined in the order of the names.
  const colours = (...names: string[]) => {
    const inputs = names.flatMap((name) => ['-f', 'lavfi', '-i', `color=${name}:s=64x48:r=1:d=1`]);
    return [...inputs, '-filter_complex', `concat=n=${names.length}`];
  };
  // Each picture stands for two seconds, no other one comes in between, and the last one hardly has a length.
  const slow = ['-vf', 'settb=1/100,setpts=N*200+5*eq(N\\,2)', '-vsync', 'vfr', '-enc_time_base', '1/100'];
  ffmpeg(...colours('red', 'lime', 'blue'), '-c:v', 'libx264', join(folder, 'fast.mp4'));
  // The pictures get the times 0, 2 and 4.05 s: in hundredths, N * 200 and 5 more for the third.
  ffmpeg('-r', '25', '-i', join(folder, 'fast.mp4'), ...slow, join(folder, 'slides.mp4'));
  // The sound sets in after a second, and the colours are written as cameras do.
  const tone = ['-itsoffset', '1', '-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(880*PI*t):s=48000:d=1.5'];
  const fullRange = ['-c:v', 'libx264', '-pix_fmt', 'yuvj420p'];
  ffmpeg('-f', 'lavfi', '-i', 'color=blue:s=64x48:r=10:d=3', ...tone, ...fullRange, join(folder, 'late.mkv'));

  const output = await render(folder);
  const shown = readFilm(output, 64, 48);
  // Names the strongest of the three channels, so small shifts from the encoding do not matter.
  const colourAt = (frame: number, x: number) => {
    const pixel = shown.pixel(frame, x, 24);
    return ['red', 'lime', 'blue'][pixel.indexOf(Math.max(...pixel))];
  };
  // The file is entered at 1.5 s. Frame 4 is 1.9 s in it, still red, and frame 5 is exactly 2 s,
  // lime. Frame 25 is 4 s, just before the blue picture at 4.05 s, and frame 26 is 4.1 s.
  expect([4, 5, 25, 26].map((frame) => colourAt(frame, 8))).toEqual(['red', 'lime', 'lime', 'blue']);
  // This video is told to start at 60 s in a file of about 3 s, so its last picture stands
  // throughout.
  expect([0, 29].map((frame) => colourAt(frame, 40))).toEqual(['blue', 'blue']);
  expect(colourAt(29, 24)).toBe('blue');
  const values = readSound(output);
  // The first loud sample must lie within 0.05 s of 1 s. The gap before the sound in the file has
  // to be kept, or the tone would come at the start.
  expect(values.findIndex((value) => value > 0.2) / 48000).toBeCloseTo(1, 1);
});

test.concurrent('a film with HDR has the colours that it was recorded in', async () => {
  const folder = makeWorkspace(
    film(1, '<video muted src="phone.mkv" data-start="0" style="width:64px;height:48px"></video>'),
  );
  const tags = ['-color_trc', 'arib-std-b67', '-colorspace', 'bt2020nc', '-color_primaries', 'bt2020'];
  const picture = 'scale=out_color_matrix=bt2020:out_range=tv,format=yuv420p10le';
  const light = 'setparams=color_trc=arib-std-b67:colorspace=bt2020nc:range=tv';
  // The colour is 134, 81, 52 as written with the HDR curve. Taken over without conversion, its
  // red would miss the expected 176 by about 42, far beyond the tolerance of 8.
  const source = ['-f', 'lavfi', '-i', 'color=0x865134:s=64x48:r=10:d=1,format=gbrp'];
  ffmpeg(...source, '-vf', `${picture},${light}`, '-c:v', 'ffv1', ...tags, join(folder, 'phone.mkv'));
  const pixel = readFilm(await render(folder), 64, 48).pixel(5, 30, 24);
  const distances = [176, 80, 48].map((value, at) => Math.abs(value - pixel[at]!));
  // The second argument is the message of a failure, so the colour that was found is shown.
  expect(Math.max(...distances), pixel.join('/')).toBeLessThan(8);
});

test.concurrent('animated pictures keep the pace of the film', async () => {
  // The options make the first three files repeat without end and `once.gif` play a single time.
  const kinds: Record<string, string[]> = {
    'blink.gif': [],
    'blink.webp': ['-c:v', 'libwebp_anim', '-lossless', '1', '-loop', '0'],
    'blink.png': ['-f', 'apng', '-plays', '0'],
    'once.gif': ['-loop', '-1'],
  };
  const pictures = Object.keys(kinds).map(
    (name, index) => `<img src="${name}" style="left:${index * 16}px">`,
  );
  const folder = makeWorkspace(
    film(
      3,
      `<style>img{position:absolute;top:0;width:16px;height:16px}</style>${pictures.join('')}
<div class="clip" id="late" data-start="0.5" data-duration="2"><img src="once.gif" style="top:16px"></div>
<img srcset="blink.gif 4x" style="top:32px;width:auto;height:auto">`,
    ),
  );
  // Two pictures of 0.1 s each, red and then lime, so one picture lasts exactly one frame of the
  // film.
  const blink = ['-i', 'color=red:s=64x48:r=10:d=0.2', '-vf', "drawbox=c=lime:t=fill:enable='eq(n,1)'"];
  for (const [name, options] of Object.entries(kinds))
    ffmpeg('-f', 'lavfi', ...blink, ...options, join(folder, name));
  // More than one browser's share of frames.
  const shown = readFilm(await render(folder), 64, 48);
  // Writes a point's course through the film as one letter a frame, so a failure shows at which
  // frame the pace was lost.
  const row = (x: number, y: number) =>
    Array.from({ length: 30 }, (_, frame) => {
      const [red = 0, green = 0] = shown.pixel(frame, x, y);
      return red > 200 ? 'R' : green > 200 ? 'G' : '-';
    }).join('');
  // 30 frames are 15 rounds of red and lime. The file that plays once shows red for one frame and
  // keeps its last picture for the other 29.
  expect([8, 24, 40, 56].map((x) => row(x, 8))).toEqual([
    'RG'.repeat(15),
    'RG'.repeat(15),
    'RG'.repeat(15),
    `R${'G'.repeat(29)}`,
  ]);
  // Of 64 points, four to a pixel.
  expect([row(8, 40), row(24, 40)]).toEqual(['RG'.repeat(15), '-'.repeat(30)]);
  // The clip lasts from 0.5 s to 2.5 s, frames 5 to 24. Its picture begins with red when the clip
  // appears, not at the start of the film, where it would have turned lime long before.
  expect(row(8, 24)).toBe(`-----R${'G'.repeat(19)}-----`);
});

test.concurrent('pictures show from their first frame on, whatever they are called', async () => {
  // `%`, `#` and `?` have a meaning in addresses, and the page writes the name without escaping
  // it. The file must be found all the same.
  const name = "促销50% #1 it's?.png";
  const folder = makeWorkspace(
    film(
      1,
      `<style>.on{background:url("late.png")}</style>
<img src="${name}" class="box"><div class="box" style="left:16px;background:url(&quot;${name}&quot;)"></div>
<div class="box" id="a" style="left:32px"></div><img class="box" id="b" src="${name}" style="left:48px">
<div class="box" id="c" style="top:16px"></div>
<script src="gsap.min.js"></script><script>
const tl = gsap.timeline({ paused: true });
tl.set("#a", { className: "box on" }, 0.5).set("#b", { attr: { src: "swapped.png" } }, 0.5);
tl.set("#c", { backgroundImage: "url(script.png)" }, 0.5);
window.__timelines = { film: tl };
</script>`,
    ),
  );
  // Large pictures take longer to decode than small ones, so a frame taken before they are ready
  // would lack them.
  const white = ['-f', 'lavfi', '-i', 'color=white:s=2000x2000', '-frames:v', '1', '-update', '1'];
  for (const file of [name, 'late.png', 'swapped.png', 'script.png']) ffmpeg(...white, join(folder, file));
  const shown = readFilm(await render(folder), 64, 48);
  const isWhite = (frame: number, x: number, y = 8) => shown.pixel(frame, x, y)[1]! > 230;
  const whiteBoxes = (frame: number) => [
    ...[8, 24, 40, 56].map((x) => isWhite(frame, x)),
    isWhite(frame, 8, 24),
  ];
  // At 0.4 s the third box and the lower one have no picture yet.
  expect(whiteBoxes(4)).toEqual([true, true, false, true, false]);
  // At 0.5 s a class, an attribute and a style each bring in a new file, and all must show in that
  // very frame. The fourth box was white before too, so there the check would catch a gap during
  // the exchange.
  expect(whiteBoxes(5)).toEqual([true, true, true, true, true]);
});

test.concurrent('sub-pages, series files and declared fonts take part', async () => {
  const series = makeWorkspace('');
  const folder = join(series, 'episodes', 'ep-001');
  const font = join(import.meta.dirname, '../../../../resources/fonts/press-start-2p-400.woff2');
  // The style sheet is linked with a query that is no part of its file name. It also declares a
  // font whose file does not exist; as nothing uses that font, the render must succeed.
  const files = {
    'index.html': `<link rel="stylesheet" href="../fonts/font-face.css?v=2">${film(
      2,
      `<img src="assets/series.png" style="position:absolute">
<span id="text" style="position:absolute;font:8px 'Press Start 2P';left:16px">iii</span>
<script>
// Measured at once, as captions are: each letter of this font is as wide as it is high.
document.body.style.background = text.offsetWidth === 24 ? "#0f0" : "#f00";
</script>
<div data-composition-id="scene" data-composition-src="compositions/scene.html" data-start="1" data-duration="0.6"></div>`,
    )}`,
    'compositions/scene.html': `<template><div data-composition-id="scene"><div class="box" id="late" style="left:48px;background:#00f"></div>
<div class="box clip" id="inner" data-start="0.3" data-duration="9" style="left:48px;top:16px;background:#00f"></div>
<script src="../gsap.min.js"></script>
<script>{ const tl = gsap.timeline({ paused: true }); tl.set("#late", { top: 32 }, 0.2); (window.__timelines ??= {}).scene = tl; }</script></div></template>`,
    'fonts/font-face.css':
      '@font-face{font-family:"Press Start 2P";src:url("./a.woff2") format("woff2")} @font-face{font-family:"Unused";src:url("./gone.woff2")}',
  };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  copyFileSync(font, join(folder, 'fonts/a.woff2'));
  mkdirSync(join(series, 'assets'));
  // This picture lies in the folder of the series, two levels above the page that names it as
  // `assets/series.png`.
  ffmpeg('-f', 'lavfi', '-i', 'color=white:s=16x16', '-frames:v', '1', join(series, 'assets/series.png'));

  const shown = readFilm(await render(folder), 64, 48);
  expect(shown.pixel(0, 8, 8)[0]).toBeGreaterThan(230);
  // Three letters of 8 pixels make 24. The script measures them as it runs, so the ground is green
  // only if the font was ready by then.
  expect(shown.pixel(0, 24, 40)[1]).toBeGreaterThan(230);
  const isBlue = (frame: number, y: number) => shown.pixel(frame, 56, y)[2]! > 200;
  // Shown from 1 s to 1.6 s; moved after 0.2 s and joined after 0.3 s of its own time.
  expect([9, 10, 11, 12, 15, 16].map((frame) => isBlue(frame, 8))).toEqual([
    false,
    true,
    true,
    false,
    false,
    false,
  ]);
  // The box moves at 0.2 s of the sub-page's time, 1.2 s of the film, and so is found in the lower
  // row from frame 12 to frame 15.
  expect([11, 12, 15, 16].map((frame) => isBlue(frame, 40))).toEqual([false, true, true, false]);
  // The inner clip begins at 1 + 0.3 = 1.3 s. It asks for 9 s, but ends with the sub-page at 1.6
  // s.
  expect([12, 13, 16].map((frame) => isBlue(frame, 24))).toEqual([false, true, false]);
});

test.concurrent('every format goes to the one output, in any order, and odd sizes are padded', async () => {
  const folder = makeWorkspace(
    film(
      0.3,
      '<!-- Made without GSAP --><style>body{background:none}</style><div style="position:absolute;right:0;width:9px;height:27px;background:#0f0"></div>',
      'data-width="45" data-height="27"',
    ),
  );
  const output = join(folder, 'exports/final.mp4');
  mkdirSync(join(folder, 'exports'));
  // Has the form of an unfinished file, with the number of a process that is not running. The
  // first render must clear it away, which the list of the folder at the end shows.
  writeFileSync(join(folder, 'exports', 'final.999999999.tmp'), 'left behind');
  const kinds: Record<string, string> = {};
  // In this order a folder replaces a file, and then a file replaces a folder, all under the same
  // name.
  for (const format of ['mp4', 'png-sequence', 'mov', 'webm']) {
    const { code, stderr } = await program.run(folder, [
      'render',
      '--fps',
      '10',
      '--format',
      format,
      '--output',
      output,
    ]);
    expect({ code, stderr }).toEqual({ code: 0, stderr: '' });
    if (format === 'png-sequence') {
      expect(readdirSync(output)).toEqual(['frame-000001.png', 'frame-000002.png', 'frame-000003.png']);
      // Clear where the page has nothing.
      expect([
        ...ffmpeg(
          '-i',
          join(output, 'frame-000003.png'),
          '-f',
          'rawvideo',
          '-pix_fmt',
          'rgba',
          'pipe:1',
        ).subarray(0, 4),
      ]).toEqual([0, 0, 0, 0]);
    } else {
      // Bytes 4 to 11 tell the container, whatever the ending of the name says.
      kinds[format] = readFileSync(output).subarray(4, 12).toString('latin1');
      const tag = ['-v', 'error', '-show_entries', 'stream=color_space', '-of', 'csv=p=0', output];
      expect(String(execFileSync('ffprobe', tag)).trim()).toBe('bt709');
    }
    if (format === 'mp4') {
      // The page of 45 by 27 is padded to 46 by 28, and this is the outermost corner of the
      // padding. It must be green like the box at the page's edge, since a black border would
      // show.
      const [red, green, blue] = readFilm(output, 46, 28).pixel(2, 45, 27);
      expect([red! < 10, green! > 245, blue! < 10]).toEqual([true, true, true]);
    }
  }
  expect(kinds).toMatchObject({ mp4: 'ftypisom', mov: 'ftypqt  ' });
  // The MP4 has made room for the pictures, and stays.
  expect(readdirSync(join(folder, 'exports'))).toEqual(['film.mp4', 'final.mp4']);
});

test.concurrent('what is wrong is told in one sentence, and the earlier film stays', async () => {
  const folder = makeWorkspace(film(1, '<video src="assets/a.mp4"></video><audio src="b.wav"></audio>'), {
    'exports/final.mp4': 'old',
  });
  // Joins code and message into one string, so each check covers both, and anything printed
  // besides the one sentence fails it.
  const tryRender = async (args: string[], env?: NodeJS.ProcessEnv) => {
    const { code, stderr } = await program.run(
      folder,
      ['render', '--output', 'exports/final.mp4', ...args],
      env,
    );
    return `${code} ${stderr.trim()}`;
  };
  expect(await tryRender([])).toBe(
    '1 The page names files that cannot be used: assets/a.mp4 (there is no such file), b.wav (there is no such file)',
  );
  // A wrong option ends with code 2, and a film that cannot be made with code 1.
  expect(await tryRender(['--quality', 'best'])).toBe(
    '2 --quality must be one of draft, standard, high, not "best"',
  );
  writeFileSync(join(folder, 'index.html'), film(1, ''));
  expect(await tryRender([], { PATH: '/nowhere' })).toMatch(
    /^1 FF\w+ was not found: install FFmpeg and try again$/,
  );
  // The page deals with this failure itself by hiding the picture. The file is as damaged as the
  // other two, yet the message must not name it.
  const hidden = '<img src="extra.png" onerror="this.hidden = true">';
  const pictures = `<img src="round.svg"><img src="scan 50%.png"><img src="photo.jpg">${hidden}`;
  writeFileSync(join(folder, 'index.html'), film(1, pictures));
  writeFileSync(join(folder, 'round.svg'), '<svg xmlns="http://www.w3.org/2000/svg"><circle r="9" /></svg>');
  for (const name of ['scan 50%.png', 'photo.jpg', 'extra.png'])
    writeFileSync(join(folder, name), 'no picture');
  expect(await tryRender([])).toBe(
    '1 The page shows pictures that are missing, damaged or of an unknown kind: scan 50%.png, photo.jpg',
  );
  writeFileSync(join(folder, 'index.html'), film(1, '<script>gsap.timeline()</script>'));
  expect(await tryRender([])).toMatch(
    /^1 The page uses GSAP but registers no timeline.*gsap is not defined$/,
  );
  writeFileSync(join(folder, 'index.html'), film(1, '<script>location.reload()</script>'));
  expect(await tryRender([])).toBe('1 The page loads itself anew: in a film it must stay');
  // Six renders have failed by now. None may have left an unfinished file here or touched the
  // earlier film.
  expect(readdirSync(join(folder, 'exports'))).toEqual(['final.mp4']);
  expect(readFileSync(join(folder, 'exports/final.mp4'), 'utf8')).toBe('old');
  expect(existsSync(join(folder, 'renders'))).toBe(false);
});

test.concurrent('the place that nobody has named is in the workspace, whatever its links say', async () => {
  // Only the first match is replaced, which is the id of the composition. A sequence of pictures
  // gets no ending, so its place would be `renders/Documents`, and through the link below that is
  // a folder with someone's letter in it.
  const folder = makeWorkspace(film(0.1, '').replace('"film"', '"Documents"'));
  const home = makeWorkspace('', { 'Documents/letter.txt': 'Dear' });
  symlinkSync(home, join(folder, 'renders'));
  const { code, stderr } = await program.run(folder, ['render', '--format', 'png-sequence']);
  expect({ code, stderr }).toEqual({ code: 1, stderr: expect.stringContaining('leads out of the project') });
  expect(readdirSync(join(home, 'Documents'))).toEqual(['letter.txt']);
});
