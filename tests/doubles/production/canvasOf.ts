/*
 * Turns the documents of a plan into canvas nodes and edges. The storyboard table gives the shots,
 * the prompt entries are looked up by shot and kind, and both meet in one pass over the shots that
 * lays out a row for each. Two small closures collect everything in shared arrays, and since
 * adding a node returns its id, the nodes are added from source to target. Nothing random or timed
 * goes into an id.
 */
import type { CanvasEdge, CanvasNode } from '../../../common/canvas';
import { readTable } from './tables';

/**
 * The first three are the whole texts of the files, not paths.
 */
export interface PlanDocuments {
  script: string;
  storyboard: string;
  prompts: string;
  /** Ids of the voices to choose from. */
  voices: string[];
  wish: string;
  /** The photo of whoever is seen speaking; empty when there is none yet. */
  portrait: string;
}

type Node = Pick<CanvasNode, 'id' | 'type' | 'position' | 'data'>;
type Edge = Pick<CanvasEdge, 'id' | 'source' | 'target' | 'sourceHandle' | 'targetHandle'>;

/**
 * The canvas that the documents of a plan describe: from the brief on the left to the notes for the cut on the right, a
 * row a shot. The same plan gives the same ids, so a changed one can be told node by node.
 */
export function canvasOf(plan: PlanDocuments): { nodes: Node[]; edges: Edge[] } {
  const nodes: Node[] = [];
  const edges: Edge[] = [];
  const link = (source: string, target: string, sourceHandle = 'source') => {
    // Built from both ends and the handle, so two shots that leave the storyboard by different
    // handles get different edges.
    const id = `edge-${source}-${sourceHandle}-${target}-target`;
    edges.push({ id, source, sourceHandle, target, targetHandle: 'target' });
  };
  const add = (
    name: string,
    type: string,
    [x, y]: [number, number],
    data: object,
    from?: string,
    handle = 'source',
  ) => {
    // The number is fixed on purpose: a clock value here would give new ids on each run, and no
    // node of an earlier canvas would be found again.
    const id = `node-1718000000-${name}`;
    nodes.push({ id, type, position: { x, y }, data: { ...data } });
    // The brief and the photo name no source and so start without an incoming edge.
    if (from) link(from, id, handle);
    return id;
  };
  const title = /^# (.+)$/m.exec(plan.storyboard)?.[1] ?? '';
  const rows = readTable(plan.storyboard, 'Shot ID', 'Visual Action');
  const entries = readEntries(plan.prompts);
  const shots = rows.map((row, at) => shotOf(row, at));
  const [, width, height] = /size: (\d+)x(\d+)/.exec(plan.prompts) ?? [];
  // The first size in the prompts decides for all rows: 720x1280 gives 560, which puts the third
  // shot at y = 1120. Without a size both sides are NaN, the comparison is false and 320 is used.
  const rowHeight = Number(width) < Number(height) ? 560 : 320;

  const brief = add('1', 'canvasScene', [0, 0], {
    label: 'Project Brief',
    content: `${title}\n${plan.wish}`,
  });
  const imported = { resultText: plan.script, status: 'done', prompt: 'Imported from Writer Agent' };
  const script = add('2', 'aiText', [720, 0], { label: `Writer - ${title}`, ...imported }, brief);
  const board = add('3', 'storyboard', [1080, 0], { label: 'Storyboard', customColumns: [], shots }, script);

  // One A-roll shot is enough for the photo node, which all speaking shots then share.
  const isSeenSpeaking = shots.some(({ shotType }) => shotType === 'A-roll');
  const photo = { label: '人物照片', imageUrl: plan.portrait };
  const portrait = isSeenSpeaking ? add('photo', 'image', [2620, -420], photo) : '';

  shots.forEach(({ id, shotType, dialogue, customFields }, at) => {
    // The handle `shot-S01` tells which row of the storyboard an edge leaves; composeFilm finds
    // the media of a shot by this very name.
    const [y, label, from] = [at * rowHeight, `Shot ${id.slice(1)}`, `shot-${id}`];
    const promptOf = (type: string) => entries.get(`${id} ${type}`) ?? {};
    const { prompt, size } = promptOf('aiImage');
    const isSpeaker = shotType === 'A-roll';
    const image = { label: `${label} Image`, prompt, size, quality: 'medium' };
    const idle = { sourceImageUrls: [], status: 'idle' };
    // A speaker is filmed from the photo and the voice, so these shots get no first frame and no
    // video of their own.
    if (!isSpeaker) {
      const first = add(`${id}-image`, 'aiImage', [1940, y], { ...image, ...idle }, board, from);
      // These two hide the outer width and height: a video takes the size of its own entry, a
      // speaker the size found first in the prompts.
      const { width, height, ...film } = promptOf('aiVideo');
      const frame = { width: Number(width), height: Number(height), duration: shots[at]!.duration };
      const video = { label: `${label} Video`, prompt: film.prompt, ...frame, ...idle };
      add(`${id}-video`, 'aiVideo', [2280, y], video, first);
    }
    if (dialogue) {
      // Voices go by the order in which speakers first appear, so one speaker keeps one voice
      // through the film. With two voices, the third speaker gets the first voice again.
      const speakers = [...new Set(shots.map((shot) => shot.customFields.speaker))];
      const voice = plan.voices[speakers.indexOf(customFields.speaker) % plan.voices.length];
      const speech = { prompt: dialogue, voice, speed: 1, responseFormat: 'mp3', status: 'idle' };
      const audio = { label: `${label} Audio`, ...speech };
      const spoken = add(`${id}-audio`, 'aiAudio', [2620, y], audio, board, from);
      if (isSpeaker) {
        const sources = { imageSource: 'connected', audioSource: 'connected' };
        const frame = { width: Number(width), height: Number(height), duration: 30 };
        const speaker = { label: `${label} Speaker`, ...sources, ...frame, status: 'idle' };
        // The speaker node has two sources: `add` links the voice to it, and this link brings the
        // photo.
        link(portrait, add(`${id}-speaker`, 'digitalHuman', [3300, y], speaker, spoken));
      }
    }
    const sound = promptOf('aiSfx');
    if (sound.prompt) {
      const effect = {
        prompt: sound.prompt,
        duration: Number(sound.duration),
        status: 'idle',
      };
      add(`${id}-sfx`, 'aiSfx', [2960, y], { label: `${label} SFX`, ...effect }, board, from);
    }
  });
  // Takes everything after the §4 heading down to the end of the storyboard, later sections
  // included.
  const notes = /## §4[^\n]*\n([\s\S]*)/.exec(plan.storyboard)?.[1]?.trim() ?? '';
  const last = isSeenSpeaking ? 3640 : 3300;
  add('9', 'canvasScene', [last, 0], { label: 'Final Cut Notes', content: notes }, board);
  return { nodes, edges };
}

function shotOf(row: Record<string, string>, at: number) {
  // parseFloat ignores a unit at the end, so "3-7.5s" gives 3 and 7.5, a duration of 4.5.
  const [from = 0, to = 3] = (row.Time ?? '').split('-').map((time) => Number.parseFloat(time));
  return {
    id: row['Shot ID']!,
    shotNumber: at + 1,
    scene: row.Scene!,
    shotType: row['Shot Type']!,
    description: row['Visual Action']!,
    dialogue: row.Dialogue!,
    cameraMovement: row['Framing & Camera']!,
    duration: to - from,
    customFields: {
      sfx: row.sfx!,
      time: row.Time!,
      speaker: row.Speaker!,
      ...(row['Shot Type'] !== 'A-roll' && { needsFirstFrame: 'true' }),
    },
  };
}

/** The entries of assets-prompts.md by shot and kind: "S01 aiImage". */
function readEntries(prompts: string): Map<string, Record<string, string>> {
  // The piece before the first heading is no entry and is dropped.
  const entries = prompts.split(/^#### Shot /m).slice(1);
  return new Map(
    entries.map((entry) => {
      // The heading mark is already split off, so an entry begins with "S01 — aiImage". The dash
      // must be this long one.
      const [, shot, type] = /^(\S+) — (\w+)/.exec(entry) ?? [];
      // One pair of quotes around a value is taken off: `- prompt: "a red kite"` gives a red kite.
      // All values stay texts, so numbers are converted where they are used.
      const fields = [...entry.matchAll(/^- (\w+): "?(.*?)"?$/gm)].map(([, name, value]) => [name!, value!]);
      return [`${shot} ${type}`, Object.fromEntries(fields)];
    }),
  );
}
