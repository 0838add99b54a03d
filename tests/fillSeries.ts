/*
 * Fills a project's folder with a series of any size: plan files for episodes, and characters and
 * places with pictures. Text, times and colours are fixed or follow from an index, so the same
 * call gives the same content. Everything goes through `put`, which makes the folders on the way.
 * The plan files are built once, when the module loads, and are the same for each episode.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import {
  buildSeriesCharacter,
  buildSeriesLocation,
  type EpisodeSummary,
  type SeriesCharacter,
} from '../common/series';

const NOW = '2026-01-01T00:00:00.000Z';
const TEXT = '夜里起了雾，灯塔的光扫过海面，远处传来汽笛声。'.repeat(20);
/**
 * The order matters: `fillEpisodes` takes files from the top, so an episode with 2 done has a
 * script and a storyboard but no prompts or canvas.
 */
const PLAN_FILES = {
  'script.md': `# 第1集\n\n1-1、码头 夜 外\n\n△ ${TEXT}\n`,
  'storyboard.md': `# Shot List\n\n镜头 1：${TEXT}\n`,
  'assets-prompts.md': `### Shot 1 — aiImage\n\n- shotId: S1\n- prompt: ${TEXT}\n`,
  'canvas.json': JSON.stringify(canvasOf(80)),
};

/** Writes the plan files of episodes into a project's folder: all four, or as many as `doneOf` says. */
export function fillEpisodes(
  folder: string,
  episodes: readonly Pick<EpisodeSummary, 'id'>[],
  doneOf: (index: number) => number = () => 4,
): void {
  for (const [index, { id }] of episodes.entries()) {
    for (const [name, text] of Object.entries(PLAN_FILES).slice(0, doneOf(index))) {
      put(join(folder, 'episodes', id, name), text);
    }
  }
}

/**
 * Lays the pictures out in rows of ten: node 23 is at x 900, y 400. The board stands above them
 * without an edge.
 */
function canvasOf(count: number) {
  const nodes = Array.from({ length: count }, (_, index) => ({
    id: `n${index}`,
    type: 'aiImage',
    position: { x: (index % 10) * 300, y: Math.floor(index / 10) * 200 },
    data: { label: `镜头 ${index}`, prompt: TEXT, status: 'idle', size: '1080x1920' },
  }));
  // After the slice, index 0 belongs to `n1`, so `e0` leads from `n0` to `n1`. A chain of 80 nodes
  // has 79 edges.
  const edges = nodes.slice(1).map(({ id }, index) => ({ id: `e${index}`, source: `n${index}`, target: id }));
  const shot = { id: 'S1', shotNumber: 1, shotType: 'A-roll', scene: '码头', description: TEXT, duration: 5 };
  const data = { label: '分镜', shots: [shot] };
  return { nodes: [...nodes, { id: 'board', type: 'storyboard', position: { x: 0, y: -800 }, data }], edges };
}

/** So many characters with their sheets, and places with a picture in each of three lights. */
export async function fillCast(
  folder: string,
  projectId: string,
  { characters, places }: { characters: number; places: number },
): Promise<void> {
  for (let index = 0; index < characters; index++) {
    const id = `char-${index}`;
    const character: SeriesCharacter = {
      ...buildSeriesCharacter(id, `角色 ${index}`, index < 3 ? 'lead' : 'supporting', NOW),
      age: `${20 + index} 岁`,
      identity: '末班渡轮售票员',
      anchorImageUrl: `asset://${projectId}/anchors/characters/${id}.jpg`,
      anchorStatus: 'ready',
    };
    put(join(folder, `characters/${id}.json`), JSON.stringify(character));
    put(join(folder, `assets/anchors/characters/${id}.jpg`), await picture(1024, 1536, index));
  }
  for (let index = 0; index < places; index++) {
    const id = `loc-${index}`;
    const place = buildSeriesLocation(id, `场景 ${index}`, ['清晨', '白天', '夜'], NOW);
    for (const variant of place.timeVariants) {
      variant.anchorStatus = 'ready';
      // Changes the variant inside `place`, which is why the place is written only after this
      // loop.
      variant.anchorImageUrl = `asset://${projectId}/anchors/locations/${id}-${variant.id}.jpg`;
      put(join(folder, `assets/anchors/locations/${id}-${variant.id}.jpg`), await picture(1024, 1024, index));
    }
    put(join(folder, `locations/${id}.json`), JSON.stringify(place));
  }
}

function picture(width: number, height: number, seed: number): Promise<Buffer> {
  // One plain colour per seed, each part below 200: seed 5 gives 35, 45 and 115. The lights of one
  // place share a seed and so look alike.
  const background = { r: (seed * 47) % 200, g: (seed * 89) % 200, b: (seed * 23) % 200 };
  return sharp({ create: { width, height, channels: 3, background } })
    .jpeg()
    .toBuffer();
}

function put(file: string, content: string | Uint8Array): void {
  // `recursive` also accepts a folder that is already there, so files can share one. A file of the
  // same name is overwritten.
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
