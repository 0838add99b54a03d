import type { CanvasNode } from '../CanvasDocument';
import { mapNodes } from './boxes';
import type { CanvasNodeData } from './data';
import type { CanvasNodeType } from './kinds';
import { storyboardNodeMinWidth } from './storyboardColumns';

export interface Size {
  width: number;
  height: number;
}

/** A node of a kind of which nothing more is known. */
export const DEFAULT_NODE_WIDTH = 280;
export const DEFAULT_NODE_HEIGHT = 120;

const SOUND_HEIGHT = 92;
/** Of a film, at both sides of its frame. */
const FILM_HOLES = 26;
/** Of what was brought in, at all sides. */
const PAPER = 12;
const CLAPPER = 17;

/** Where words decide, or nothing was brought in yet. */
const USUAL_HEIGHTS: Partial<Record<CanvasNodeType, number>> = {
  image: 280,
  video: 280,
  aiText: 220,
  imageReversePrompt: 240,
};

/** As measured, else as set, else as it will come out by its kind and data. */
export function estimateNodeSize(node: CanvasNode): Size {
  return { width: estimateNodeWidth(node), height: estimateNodeHeight(node) };
}

export function estimateNodeWidth({ type, data, style, width, measured }: CanvasNode): number {
  const own = pixelsOf(measured?.width ?? width ?? style?.width);
  if (own !== undefined) return own;
  switch (type) {
    case 'storyboard': {
      const { customColumns, columnWidths } = data as CanvasNodeData['storyboard'];
      return storyboardNodeMinWidth(customColumns, columnWidths);
    }
    case 'digitalHuman':
      return 200;
    case undefined:
    case 'canvasScene':
    case 'nodeGroup':
      return DEFAULT_NODE_WIDTH;
    default:
      return 260;
  }
}

export function estimateNodeHeight(node: CanvasNode): number {
  const { type = 'canvasScene', data, style, height, measured } = node;
  const own = pixelsOf(measured?.height ?? height ?? style?.height) ?? knownHeight(node);
  if (own !== undefined) return own;
  if (type === 'canvasScene') {
    const length = typeof data.content === 'string' ? data.content.length : 0;
    return 80 + 20 * Math.ceil(Math.min(length, 300) / 40);
  }
  if (type === 'storyboard') {
    return Math.max(200, 120 + 56 * (Array.isArray(data.shots) ? data.shots.length : 0));
  }
  return USUAL_HEIGHTS[type as CanvasNodeType] ?? DEFAULT_NODE_HEIGHT;
}

/**
 * With the sizes that need no drawing. The graph widget draws every node once to measure it, also those far out of
 * sight, which for thousands takes seconds. Most are a picture, a film or a sound: only those are spared, since how high
 * words are is seen when they are drawn, and layouts and the frames of groups hang on it.
 */
export function withKnownSizes(nodes: CanvasNode[]): CanvasNode[] {
  return mapNodes(nodes, (node) => {
    if (node.measured || knownHeight(node) === undefined) return node;
    return { ...node, measured: estimateNodeSize(node) };
  });
}

/** Nothing for a node that has to be drawn first. */
function knownHeight(node: CanvasNode): number | undefined {
  const height = heightOf(node, estimateNodeWidth(node));
  return height === undefined ? undefined : Math.round(height);
}

function heightOf({ type, data }: CanvasNode, width: number): number | undefined {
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

/** "320px" counts as 320, and "auto" as nothing. */
function pixelsOf(size: number | string | undefined): number | undefined {
  const pixels = Number.parseFloat(String(size));
  return Number.isFinite(pixels) && pixels > 0 ? pixels : undefined;
}
