import { type CanvasNode, mapNodes } from '../../../common/canvas';

// The graph widget draws every node once to measure it, also those far out of sight, which for thousands takes seconds.
// Most nodes are a picture, a film or a sound, and their data tell how large they come out. Only those are spared the
// drawing: how high words are is seen when they are drawn, and layouts and the frames of groups hang on it.

interface Size {
  width: number;
  height: number;
}

const WIDTH = 260;
const SOUND_HEIGHT = 92;
/** Of a film, at both sides of its frame. */
const FILM_HOLES = 26;
/** Of what was brought in, at all sides. */
const PAPER = 12;
const CLAPPER = 17;

/** With the sizes that need no drawing. */
export function withKnownSizes(nodes: CanvasNode[]): CanvasNode[] {
  return mapNodes(nodes, (node) => {
    const measured = node.measured ? undefined : knownNodeSize(node);
    return measured ? { ...node, measured } : node;
  });
}

/** Nothing for a node that has to be drawn first. */
export function knownNodeSize({ type, data, style }: CanvasNode): Size | undefined {
  const width = pixelsOf(style?.width) ?? WIDTH;
  const height = heightOf(type, data, width);
  return height === undefined ? undefined : { width, height: pixelsOf(style?.height) ?? Math.round(height) };
}

const pixelsOf = (size: number | string | undefined) => (typeof size === 'number' ? size : undefined);

function heightOf(type: string, data: CanvasNode['data'], width: number): number | undefined {
  switch (type) {
    case 'aiImage': {
      const [across, down] = String(data.size ?? '')
        .split(/x/i)
        .map(Number);
      return width * ratioOf(across, down);
    }
    case 'image':
      return data.imageUrl ? (width - PAPER) * ratioOf() + PAPER : undefined;
    case 'video':
      return data.videoUrl ? (width - PAPER - FILM_HOLES) * ratioOf() + PAPER : undefined;
    case 'ltxDirector':
      return (width - FILM_HOLES) * ratioOf(data.custom_width, data.custom_height) + CLAPPER;
    case 'digitalHuman':
      return (width - FILM_HOLES) * ratioOf(data.width || 720, data.height || 1280);
    case 'aiVideoUpscale':
      return (width - FILM_HOLES) * ratioOf();
    case 'aiVideo':
    case 'quorvelStudio':
      return (width - FILM_HOLES) * ratioOf(data.width, data.height);
    case 'audio':
      return SOUND_HEIGHT + PAPER;
    case 'aiAudio':
    case 'aiSfx':
    case 'aiVoiceClone':
    case 'aiMultiDialogue':
    case 'aiMusic':
      return SOUND_HEIGHT;
    default:
      return undefined;
  }
}

/** Height over width. */
function ratioOf(width?: unknown, height?: unknown): number {
  const ratio = Number(height) / Number(width);
  return ratio > 0 && Number.isFinite(ratio) ? ratio : 9 / 16;
}
