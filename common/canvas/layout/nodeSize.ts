/*
 * Estimates the room that a node takes, so that a layout can be worked out before anything is
 * drawn. Width and height are found separately, each in the same order: the measured or set size
 * if it is a positive number, then a rule for kinds whose content matters, then the table by kind,
 * and last the default. A node can therefore have a set width and an estimated height.
 */
import type { CanvasNode } from '../CanvasDocument';
import { DEFAULT_NODE_HEIGHT, DEFAULT_NODE_WIDTH } from '../nodes/boxes';
import type { CanvasNodeData } from '../nodes/data';
import type { CanvasNodeType } from '../nodes/kinds';
import { storyboardNodeMinWidth } from '../nodes/storyboardColumns';

export interface Size {
  width: number;
  height: number;
}

/** What a node of each kind takes up before it has been drawn. A scene and a storyboard depend on their content. */
const NODE_SIZE_ESTIMATES: Partial<Record<CanvasNodeType, [width: number, height: number]>> = {
  image: [260, 280],
  video: [260, 280],
  audio: [260, 120],
  aiImage: [260, 340],
  aiText: [260, 220],
  aiAudio: [260, 200],
  aiSfx: [260, 200],
  aiVoiceClone: [260, 220],
  aiMultiDialogue: [260, 220],
  aiMusic: [260, 220],
  aiVideo: [260, 320],
  ltxDirector: [260, 280],
  quorvelStudio: [260, 280],
  aiVideoUpscale: [260, 240],
  digitalHuman: [200, 360],
  imageReversePrompt: [260, 240],
};

/** As measured, else as set, else what its kind usually takes. */
export function estimateNodeSize(node: CanvasNode): Size {
  return { width: estimateNodeWidth(node), height: estimateNodeHeight(node) };
}

export function estimateNodeWidth({ type, data, style, measured }: CanvasNode): number {
  const own = pixelsOf(measured?.width ?? style?.width);
  if (own !== undefined) return own;
  if (type === 'storyboard') {
    const { customColumns, columnWidths } = data as CanvasNodeData['storyboard'];
    return storyboardNodeMinWidth(customColumns, columnWidths);
  }
  return NODE_SIZE_ESTIMATES[type as CanvasNodeType]?.[0] ?? DEFAULT_NODE_WIDTH;
}

/**
 * A node without a type is treated as a scene.
 */
export function estimateNodeHeight({ type = 'canvasScene', data, style, measured }: CanvasNode): number {
  const own = pixelsOf(measured?.height ?? style?.height);
  if (own !== undefined) return own;
  if (type === 'canvasScene') {
    const length = typeof data.content === 'string' ? data.content.length : 0;
    // Text of 41 characters takes two lines and gives 120; from 281 characters on the height stays
    // at 240.
    return 80 + 20 * Math.ceil(Math.min(length, 300) / 40);
  }
  if (type === 'storyboard') {
    // The minimum of 200 holds for up to one shot; two already need 232.
    return Math.max(200, 120 + 56 * (Array.isArray(data.shots) ? data.shots.length : 0));
  }
  return NODE_SIZE_ESTIMATES[type as CanvasNodeType]?.[1] ?? DEFAULT_NODE_HEIGHT;
}

/** "320px" counts as 320, and "auto" as nothing. */
function pixelsOf(size: number | string | undefined): number | undefined {
  // A missing size becomes the text "undefined", which parses to NaN and so counts as nothing, as
  // do zero and negative numbers.
  const pixels = Number.parseFloat(String(size));
  return Number.isFinite(pixels) && pixels > 0 ? pixels : undefined;
}
