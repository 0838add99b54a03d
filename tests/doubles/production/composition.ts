/*
 * Cuts a canvas into one HTML page that a GSAP timeline animates. The shots are laid end to end in
 * storyboard order, each with the finished media that its edges lead to, and a running clock gives
 * their starts. The timed cuts then go to the page builder, which writes them as elements with
 * start, length and track. Shots without a picture stay in the cut and are reported as gaps.
 */
import type { Canvas, CanvasNode } from '../../../common/canvas';
import type { StoryboardShot } from '../../../common/storyboard';

/**
 * Times are in seconds from the start of the film, rounded to tenths. A medium is missing here as
 * long as its node has no result.
 */
interface Cut extends StoryboardShot {
  start: number;
  seconds: number;
  picture?: CanvasNode;
  voice?: CanvasNode;
  sound?: CanvasNode;
}

/** The cut of a canvas: every shot as long as its line needs, captions with the voice, music beneath. */
export function composeFilm({ nodes, edges }: Canvas): { page: string; seconds: number; gaps: string[] } {
  // Without a storyboard there are no shots, and the film is the closing title alone, 1.5 seconds
  // long.
  const board = nodes.find(({ type }) => type === 'storyboard');
  const shots = (board?.data.shots ?? []) as StoryboardShot[];
  const made = nodes.filter(({ data }) =>
    ['resultVideoUrl', 'resultImageUrl', 'resultAudioPath'].some((field) => data[field]),
  );
  /** What the row of a shot leads to, at once or by way of its picture. */
  const ofShot = (id: string, ...types: string[]) => {
    // The first step reaches the image, voice and effect of a shot; the second reaches the video
    // behind the image and the speaker behind the voice.
    const first = edges
      .filter(({ sourceHandle }) => sourceHandle === `shot-${id}`)
      .map(({ target }) => target);
    const next = edges.filter(({ source }) => first.includes(source)).map(({ target }) => target);
    // The order of the types is the order of preference: a shot whose video is not made yet falls
    // back to its image.
    return types.flatMap(
      (type) => made.find((node) => node.type === type && [...first, ...next].includes(node.id)) ?? [],
    )[0];
  };
  let at = 0;
  const cuts = shots.map((shot): Cut => {
    const voice = ofShot(shot.id, 'aiAudio');
    // Leaves at least 0.2 seconds after the voice, rounded up to a tenth: a voice of 4.23 seconds
    // gives ceil(44.3) / 10 = 4.5, which wins over a planned 3 but not over a planned 5. Without a
    // voice the planned duration stands.
    const seconds = Math.max(
      shot.duration,
      Math.ceil((Number(voice?.data.resultDuration) || 0) * 10 + 2) / 10,
    );
    const start = at;
    // Rounded at each step, so that sums such as 0.1 + 0.2 do not carry their error into later
    // starts. The next shot begins just where this one ends.
    at = round(at + seconds);
    return {
      ...shot,
      start,
      seconds,
      voice,
      picture: ofShot(shot.id, 'digitalHuman', 'aiVideo', 'aiImage'),
      sound: ofShot(shot.id, 'aiSfx'),
    };
  });
  // The first such node sets the frame of the whole film, finished or not. A canvas of images
  // alone gets 1280 × 720.
  const frame = nodes.find(({ type }) => type === 'digitalHuman' || type === 'aiVideo')?.data ?? {};
  const [width, height] = [Number(frame.width) || 1280, Number(frame.height) || 720];
  // The title is searched in the contents of all nodes, and the first match in node order wins.
  // Without one the closing title is empty.
  const title = /片名「(.+?)」/.exec(nodes.map(({ data }) => data.content).join('\n'))?.[1] ?? '';
  const music = made.findLast(({ type }) => type === 'aiMusic');
  // The extra 1.5 seconds hold the closing title: shots that end at 9.5 make a film of 11.
  const seconds = round(at + 1.5);
  const page = pageOf({
    cuts,
    width,
    height,
    title,
    music: music && String(music.data.resultAudioPath),
    end: at,
    seconds,
  });
  // A missing voice or sound is no gap; only the picture counts.
  const gaps = cuts.filter(({ picture }) => !picture).map(({ id }) => `镜头 ${id} 的画面`);
  return { page, seconds, gaps };
}

const round = (time: number) => Math.round(time * 10) / 10;

/**
 * The ampersand has to go first, or the `&` of a fresh `&lt;` would be escaped again.
 */
const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

interface Film {
  cuts: Cut[];
  width: number;
  height: number;
  title: string;
  music?: string;
  /** When the last shot is over; the name of the film follows. */
  end: number;
  /**
   * The whole length, closing title included; the music runs this long.
   */
  seconds: number;
}

function pageOf({ cuts, width, height, title, music, end, seconds }: Film): string {
  const isUpright = height > width;
  const name = escapeHtml(title);
  // Each kind of medium keeps to its own track, since they overlap in time: 1 pictures, 2 the
  // closing title, 5 captions, 10 voices, 15 effects, 20 music.
  const clip = (track: number, start: number, length: number) =>
    `data-start="${start}" data-duration="${length}" data-track-index="${track}"`;
  const audio = (id: string, src: unknown, track: number, start: number, length: number, volume: number) =>
    `<audio id="zv-audio-${id}" class="clip" src="${escapeHtml(String(src))}" ${clip(track, start, length)} data-volume="${volume}"></audio>`;
  // What a shot lacks leaves an empty or undefined entry here, which is filtered out before the
  // lines are joined. Videos are muted, so the words are heard from the audio element only.
  // Caption ids count from 1 and the others from 0; the timeline below relies on that.
  const lines = cuts.flatMap(({ picture, voice, sound, start, seconds: length, dialogue }, at) => [
    picture?.data.resultVideoUrl &&
      `<video id="zv-video-${at}" class="full clip" src="${escapeHtml(String(picture.data.resultVideoUrl))}" muted playsinline ${clip(1, start, length)}></video>`,
    picture?.type === 'aiImage' &&
      `<img id="zv-image-${at}" class="full clip" src="${escapeHtml(String(picture.data.resultImageUrl))}" alt="" ${clip(1, start, length)} />`,
    voice && audio(`voice-${at}`, voice.data.resultAudioPath, 10, start, length, 1),
    sound && audio(`sfx-${at}`, sound.data.resultAudioPath, 15, start, length, 0.35),
    dialogue &&
      `<div id="caption-${at + 1}" class="caption-group clip" ${clip(5, start, length)}><div class="caption-text">${escapeHtml(dialogue)}</div></div>`,
  ]);
  // The timeline stays paused and is registered as "default", the same id that the root element
  // carries; the two must change together. A caption moves in 0.1 seconds after its shot begins,
  // so a shot at 4.5 has its caption start at 4.6.
  return `<!doctype html>
<html lang="zh-CN">
  <head>
    <meta charset="UTF-8" />
    <title>${name}</title>
    <link rel="stylesheet" href="fonts/font-face.css" />
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.14.2/dist/gsap.min.js"></script>
    <style>
      #root { position: relative; width: ${width}px; height: ${height}px; overflow: hidden; background: #0b0d16; color: #fff; font-family: "Source Han Sans SC", sans-serif; }
      .full { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; }
      .shade { background: linear-gradient(transparent 55%, rgb(6 8 18 / 0.55)); }
      .caption-group { position: absolute; left: ${isUpright ? 48 : 0}px; right: ${isUpright ? 190 : 0}px; bottom: ${isUpright ? 392 : 84}px; text-align: ${isUpright ? 'left' : 'center'}; }
      .caption-text { font-size: ${isUpright ? 60 : 42}px; font-weight: 500; line-height: 1.35; text-shadow: 0 2px 16px rgb(0 0 0 / 0.6); }
      .end { display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 28px; box-sizing: border-box; padding: 0 48px; text-align: center; background: #0b0d16; }
      .end strong { font-size: ${isUpright ? 76 : 84}px; font-weight: 900; letter-spacing: 0.06em; }
      .end i { width: 120px; height: 4px; border-radius: 2px; background: #ffd98a; }
    </style>
  </head>
  <body>
    <div id="root" data-composition-id="default" data-start="0" data-duration="${seconds}" data-width="${width}" data-height="${height}">
      ${lines.filter(Boolean).join('\n      ')}
      ${music ? audio('music', music, 20, 0, seconds, 0.15) : ''}
      <div id="end" class="full end clip" ${clip(2, end, round(seconds - end))}><strong>${name}</strong><i></i></div>
      <script>
        const tl = gsap.timeline({ paused: true });
        ${cuts.map(({ start }, at) => `tl.from("#caption-${at + 1} .caption-text", { y: 18, opacity: 0, duration: 0.35, ease: "power2.out" }, ${round(start + 0.1)});`).join('\n        ')}
        tl.from("#end strong", { opacity: 0, y: 20, duration: 0.5, ease: "expo.out" }, ${end});
        tl.from("#end i", { scaleX: 0, duration: 0.6, ease: "expo.out" }, ${round(end + 0.2)});
        window.__timelines = window.__timelines || {};
        window.__timelines["default"] = tl;
      </script>
    </div>
  </body>
</html>
`;
}
