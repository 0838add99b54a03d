import type { Asked, FilmOutline, FromFilm, ToFilm } from './playerMessages';

/** The page around the film: it scales it, runs it, and shows its tracks. The film itself keeps the time. */

const FRAME = 1 / 30;

const find = <Name extends Element = HTMLElement>(id: string): Name =>
  document.getElementById(id) as unknown as Name;
const stage = find('stage');
const scrub = find<HTMLInputElement>('scrub');
const play = find('play');
const lanes = find('lanes');
const head = find('head');

const filmOrigin = `http://127.0.0.1:${location.port}`;
const frame = document.createElement('iframe');
// The film's page is foreign code on another origin: it cannot reach this one.
frame.setAttribute('sandbox', 'allow-scripts allow-same-origin');
frame.allow = 'autoplay';
stage.append(frame);

let outline: FilmOutline = { width: 1280, height: 720, start: 0, duration: 0, clips: [] };
let time = 0;
let plays = false;
let lastAsk = 0;
const errors = new Set<string>();

function tell(message: ToFilm): void {
  const asked: Asked = { ...message, ask: ++lastAsk };
  frame.contentWindow?.postMessage(asked, filmOrigin);
}

function load(): void {
  errors.clear();
  find('error').textContent = '';
  // A browser paints an empty page white until the film shows itself.
  frame.style.opacity = '0';
  // Leads to the film's origin, with all that it takes to be let in there.
  frame.src = '/film';
}

function fit(): void {
  const { width, height } = outline;
  const scale = Math.min(stage.clientWidth / width, stage.clientHeight / height);
  Object.assign(frame.style, {
    width: `${width}px`,
    height: `${height}px`,
    transform: `scale(${scale}) translate(-50%, -50%)`,
  });
}

function showTime(): void {
  const share = outline.duration > 0 ? (time - outline.start) / outline.duration : 0;
  scrub.value = String(share);
  head.style.left = `calc(16px + (100% - 32px) * ${share})`;
  find('time').textContent = `${written(time)} / ${written(outline.start + outline.duration)}`;
  play.classList.toggle('plays', plays);
  play.setAttribute('aria-label', plays ? 'Pause' : 'Play');
}

function written(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  return `${minutes}:${(seconds % 60).toFixed(2).padStart(5, '0')}`;
}

function drawLanes(): void {
  const tracks = [...new Set(outline.clips.map(({ track }) => track))].sort((a, b) => a - b);
  const percent = (seconds: number): string => `${(seconds / outline.duration) * 100}%`;
  const rows = tracks.map((track) => {
    const lane = document.createElement('div');
    lane.className = 'lane';
    for (const clip of outline.clips.filter((clip) => clip.track === track)) {
      const bar = document.createElement('div');
      bar.className = 'clip';
      bar.dataset.tag = clip.tag;
      bar.textContent = clip.id;
      bar.title = `${clip.id}: ${written(clip.start)}, ${clip.duration.toFixed(2)} s`;
      bar.style.left = percent(clip.start - outline.start);
      bar.style.width = percent(Math.min(clip.duration, outline.start + outline.duration - clip.start));
      lane.append(bar);
    }
    return lane;
  });
  lanes.replaceChildren(...rows, head);
}

function seek(to: number): void {
  // Shown at once: the next step may be asked for before the film has answered this one.
  time = Math.min(outline.start + outline.duration, Math.max(outline.start, to));
  showTime();
  tell({ film: 'seek', time });
}

function toggle(): void {
  tell({ film: plays ? 'pause' : 'play' });
}

function step(frames: number): void {
  tell({ film: 'pause' });
  seek(time + frames * FRAME);
}

window.addEventListener('message', ({ data, origin }: MessageEvent<FromFilm>) => {
  if (origin !== filmOrigin) return;
  if (data.film !== 'ready') frame.style.opacity = '';
  switch (data.film) {
    case 'ready':
      outline = data.outline;
      fit();
      drawLanes();
      // After a change of the page the film stands where it stood.
      seek(time);
      if (plays) tell({ film: 'play' });
      break;
    case 'time':
      // Said before the film heard what was asked last: it would take back a step.
      if (data.ask < lastAsk) break;
      ({ time, plays } = data);
      showTime();
      break;
    case 'error':
      errors.add(data.message);
      find('error').textContent = [...errors].join('\n');
  }
});

const actions: Record<string, () => void> = {
  ' ': toggle,
  ArrowLeft: () => step(-1),
  ArrowRight: () => step(1),
  Home: () => seek(outline.start),
  End: () => seek(outline.start + outline.duration),
};
window.addEventListener('keydown', (event) => {
  const action = actions[event.key];
  if (!action) return;
  event.preventDefault();
  action();
});
new ResizeObserver(fit).observe(stage);
stage.addEventListener('click', toggle);
play.addEventListener('click', toggle);
find('back').addEventListener('click', () => step(-1));
find('next').addEventListener('click', () => step(1));
scrub.addEventListener('input', () => seek(outline.start + Number(scrub.value) * outline.duration));
lanes.addEventListener('click', ({ clientX }) => {
  const { left, width } = lanes.getBoundingClientRect();
  seek(outline.start + ((clientX - left - 16) / (width - 32)) * outline.duration);
});

// The film is loaded once its changes are heard of: one made in between would never show.
const changes = new EventSource('/changes');
changes.onopen = load;
changes.onmessage = load;
showTime();
