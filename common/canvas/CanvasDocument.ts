import { isPlainObject, ownValue, tryParseJson } from '../json';
import {
  type AspectRatio,
  defaultAspectRatioForProjectType,
  normalizeAspectRatio,
  resolveVideoSize,
} from '../visualSpec';

/** A node as canvas.json holds it, and with what the window's graph widget adds while it is open. */
export interface CanvasNode {
  id: string;
  /** One of `CANVAS_NODE_TYPES`; other programs may have written another. */
  type: string;
  /** The top left corner; in a group it counts from the group's. */
  position: { x: number; y: number };
  data: Record<string, unknown>;
  style?: NodeStyle;
  sourcePosition?: string;
  targetPosition?: string;
  /** The group that holds the node, with the two fields that keep it inside. */
  parentId?: string;
  extent?: 'parent';
  expandParent?: boolean;
  /** While its group is collapsed. */
  hidden?: boolean;
  zIndex?: number;

  // The widget's own, never written.
  measured?: { width?: number; height?: number };
  width?: number;
  height?: number;
  selected?: boolean;
  dragging?: boolean;
}

/** `width` is a number, `height` a number or "auto"; texts such as "320px" come from other programs. */
export interface NodeStyle {
  width?: number | string;
  height?: number | string;
}

export interface CanvasEdge {
  id: string;
  source: string;
  target: string;
  /** "source", or "shot-<id>" for a row of a storyboard. */
  sourceHandle?: string | null;
  /** "target", or "audio" for the voice that a cloned one is made from. */
  targetHandle?: string | null;
  type?: string;
  markerEnd?: unknown;
  style?: unknown;
  selected?: boolean;
}

/** The content of canvas.json. Other top-level keys, such as `viewport`, are carried along. */
export interface CanvasDocument {
  nodes: CanvasNode[];
  edges: CanvasEdge[];
  [key: string]: unknown;
}

/** The envelope alone: nothing is known yet about what the lists hold. */
export interface CanvasEnvelope {
  nodes: unknown[];
  edges: unknown[];
  [key: string]: unknown;
}

/** What the rules need to know about the project. */
export interface CanvasRuleContext {
  projectType?: string;
  aspectRatio?: string;
  /** The voices speech nodes may name; none or an empty list switches that check off. */
  allowedVoiceIds?: readonly string[];
}

const AUTO_HEIGHT = (width: number) => ({ width, height: 'auto' });

/** Box sizes by node type; a type that is not listed is as large as a canvas scene. */
export const CANVAS_NODE_DEFAULT_STYLES: Readonly<Record<string, Record<string, unknown>>> = {
  storyboard: AUTO_HEIGHT(680),
  aiImage: AUTO_HEIGHT(260),
  aiVideo: AUTO_HEIGHT(260),
  ltxDirector: AUTO_HEIGHT(260),
  quorvelStudio: AUTO_HEIGHT(260),
  aiAudio: AUTO_HEIGHT(260),
  aiSfx: AUTO_HEIGHT(260),
  aiVoiceClone: AUTO_HEIGHT(260),
  aiMultiDialogue: AUTO_HEIGHT(260),
  aiMusic: AUTO_HEIGHT(260),
  aiText: AUTO_HEIGHT(260),
  digitalHuman: AUTO_HEIGHT(260),
  nodeGroup: { width: 400, height: 300 },
  canvasScene: AUTO_HEIGHT(280),
};

export function isCanvasDocument(value: unknown): value is CanvasEnvelope {
  return isPlainObject(value) && Array.isArray(value.nodes) && Array.isArray(value.edges);
}

export function parseCanvasDocument(text: string): CanvasEnvelope | undefined {
  const value = tryParseJson(text);
  return isCanvasDocument(value) ? value : undefined;
}

/**
 * A canvas that an agent has written, filled up for the checks: what they do not know stays, what is no object is
 * dropped, a value that is no canvas becomes an empty one.
 */
export function normalizeCanvasDocument(value: unknown, context?: CanvasRuleContext): CanvasDocument {
  if (!isCanvasDocument(value)) return { nodes: [], edges: [] };
  return {
    ...value,
    nodes: value.nodes.filter(isPlainObject).map((node) => normalizeCanvasDocumentNode(node, context)),
    edges: value.edges.filter(isPlainObject).map(normalizeCanvasDocumentEdge),
  };
}

export function normalizeCanvasDocumentNode(
  node: Record<string, unknown>,
  context?: CanvasRuleContext,
): CanvasNode {
  const type = typeof node.type === 'string' ? node.type : 'canvasScene';
  return {
    ...node,
    id: typeof node.id === 'string' ? node.id : 'node-unknown',
    type,
    position: isPlainObject(node.position) ? (node.position as CanvasNode['position']) : { x: 0, y: 0 },
    data: fillDefaultMediaSize(type, isPlainObject(node.data) ? node.data : {}, context),
    style: {
      ...(ownValue(CANVAS_NODE_DEFAULT_STYLES, type) ?? CANVAS_NODE_DEFAULT_STYLES.canvasScene),
      ...(isPlainObject(node.style) ? node.style : {}),
    },
    sourcePosition: (node.sourcePosition as string | undefined) ?? 'right',
    targetPosition: (node.targetPosition as string | undefined) ?? 'left',
  };
}

export function normalizeCanvasDocumentEdge(edge: Record<string, unknown>): CanvasEdge {
  return {
    ...edge,
    id: typeof edge.id === 'string' ? edge.id : `edge-${edge.source}-${edge.target}`,
    source: edge.source as string,
    target: edge.target as string,
    sourceHandle: typeof edge.sourceHandle === 'string' ? edge.sourceHandle : 'source',
    targetHandle: typeof edge.targetHandle === 'string' ? edge.targetHandle : 'target',
    type: (edge.type as string | undefined) ?? 'default',
    markerEnd: edge.markerEnd ?? { type: 'arrowclosed' },
  };
}

/** Gives a picture or video node without a size the frame of the project. */
export function fillDefaultMediaSize(
  type: string,
  data: Record<string, unknown>,
  context?: CanvasRuleContext,
): Record<string, unknown> {
  const hasFrame = isNumeric(data.width) && isNumeric(data.height);
  if (!context || hasFrame) return data;
  const { width, height, size } = frameOf(context.projectType, context.aspectRatio);
  if (type === 'aiImage') return isBlank(data.size) ? { ...data, size } : data;
  return isVideoType(type) ? { ...data, width, height } : data;
}

export function resolveCanvasAspectRatio(projectType?: string, aspectRatio?: unknown): AspectRatio {
  return normalizeAspectRatio(aspectRatio) ?? defaultAspectRatioForProjectType(projectType);
}

/** The 720p frame that every video of the project has. */
export function frameOf(projectType?: string, aspectRatio?: unknown) {
  return resolveVideoSize('720p', resolveCanvasAspectRatio(projectType, aspectRatio));
}

export function getDefaultVideoSize(projectType?: string, aspectRatio?: unknown) {
  const { width, height } = frameOf(projectType, aspectRatio);
  return { width, height };
}

export function getDefaultImageSize(projectType?: string, aspectRatio?: unknown): string {
  return frameOf(projectType, aspectRatio).size;
}

export function matchesPresetSize(width: unknown, height: unknown, aspectRatio: AspectRatio): boolean {
  const frame = resolveVideoSize('720p', aspectRatio);
  return width === frame.width && height === frame.height;
}

export function isVideoType(type: unknown): boolean {
  return type === 'aiVideo' || type === 'digitalHuman';
}

/** Numbers and numeric text; null reads as 0. */
export function isNumeric(value: unknown): boolean {
  return Number.isFinite(Number(value));
}

export function isBlank(value: unknown): boolean {
  return typeof value !== 'string' || value.trim() === '';
}
