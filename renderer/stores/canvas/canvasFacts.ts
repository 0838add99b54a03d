import type { EdgeChange, NodeChange } from '@xyflow/react';
import type { ProjectAsset } from '../../../common/assets';
import type {
  Canvas,
  CanvasEdge,
  CanvasNode,
  NewCanvasNode,
  NodeStyle,
  OrderOptions,
  Point,
  ShotKey,
} from '../../../common/canvas';
import type { CanvasLayout } from '../../../common/canvas/layout';
import type { AiMusicDraft, RunningEnhancements } from '../../../common/generation';

/** Sounds of the library that fit what a sound effect says. */
export interface SfxRecommendation {
  count: number;
  topName: string;
}

export interface CanvasFacts {
  /** Groups first. A node in which nothing has changed stays the same object. */
  nodes: CanvasNode[];
  edges: CanvasEdge[];
  /** The canvas that `nodes` and `edges` are; null while none is open. */
  loadedProjectId: string | null;
  loadedEpisodeId: string | undefined;
  loading: boolean;
  /** Why the last load failed. */
  error: string | null;
  /** Null until a load has answered. */
  hasCanvasFile: boolean | null;

  saving: boolean;
  /** How the last save went, until `clearSaveStatus`; an "error" stays until a save succeeds. */
  saveStatus: 'idle' | 'saved' | 'error';
  /** Why the canvas is not in its file, until a save succeeds. */
  saveError: string | null;
  /** There are edits that no save has brought home yet. */
  isDirty: boolean;
  /** Grows with every edit. */
  changeVersion: number;

  /** The only node that is marked: it follows from the nodes. */
  selectedNodeId: string | null;
  selectedShotId: string | null;
  /** The node that the view should bring into sight; the number grows with every wish. */
  canvasFocusNodeId: string | null;
  canvasFocusSeq: number;
  /** Into the middle, or only as far as it takes. */
  canvasFocusMove: 'centre' | 'reveal';
  canUndo: boolean;

  sfxRecommendationByNodeId: Readonly<Record<string, SfxRecommendation>>;
  /** The nodes whose prompt a model rewrites at the moment. */
  quorvelEnhanceByNodeId: RunningEnhancements;
}

export interface FileVerbs {
  /** Shows a canvas. What was shown before is saved first, if need be. */
  loadCanvas(projectId: string, episodeId?: string): Promise<void>;
  /** Reads the open canvas again; unsaved edits stay. After a failed load it is the second try. */
  refreshCanvas(): Promise<void>;
  /** Saves now. Edits are saved by themselves two seconds after the last one. Answers whether all is in the file. */
  saveCanvas(): Promise<boolean>;
  /** No canvas is open any more. */
  resetCanvas(): void;
  clearSaveStatus(): void;
}

export interface EditVerbs {
  /** Any edit of nodes and links: give back the same canvas for "nothing". Save and syncs follow by themselves. */
  editCanvas(change: (canvas: Canvas) => Canvas): void;
  /** The same for whatever takes something away, or moves many things at once: `undo` takes it back. */
  editWithUndo(change: (canvas: Canvas) => Canvas): void;
  /** What the graph widget reports. Removed nodes are for `deleteNodes`. */
  applyNodeChanges(changes: NodeChange[]): void;
  applyEdgeChanges(changes: EdgeChange[]): void;
  connectNodes(link: {
    source: string | null;
    target: string | null;
    sourceHandle?: string | null;
    targetHandle?: string | null;
  }): void;
  /** Lays the fields over the node's data; one that is undefined goes. */
  patchNodeData(nodeId: string, patch: Record<string, unknown>): void;
  /** The width that the content of a node needs. No edit: it follows from the data. */
  patchNodeStyle(nodeId: string, style: NodeStyle): void;
  /** All nodes, or those named with the links between them. */
  layOutNodes(layout: CanvasLayout, nodeIds?: readonly string[]): Promise<void>;
  /** With the members of groups among them. */
  deleteNodes(nodeIds: readonly string[]): void;
  /** Takes back the last deletion or layout, and nothing that came since; answers how many nodes are back. */
  undo(): number;
  /** Empties the canvas. There is no way back. */
  clearCanvas(): Promise<void>;

  /** Answers the id of the group; nothing, with a notice, when these nodes cannot be one. */
  createGroup(nodeIds: readonly string[]): string | undefined;
  ungroupGroup(groupId: string): void;
  toggleGroupCollapse(groupId: string): void;
  addNodesToGroup(groupId: string, nodeIds: readonly string[]): void;
  removeNodeFromGroup(groupId: string, nodeId: string): void;
}

export interface AddVerbs {
  /** The view follows. Answers the id; nothing when the node it should hang under is gone. */
  addNode(node: Omit<NewCanvasNode, 'id'>): string | undefined;
  /** Under a node, each beside the last; without one on the empty canvas, from `position` on. */
  addAssets(
    assets: readonly (Pick<ProjectAsset, 'name' | 'type'> & { path?: string })[],
    place?: { parentId?: string; groupId?: string; position?: Point },
  ): void;
  /** Has an "image" node show another file. */
  showAsset(nodeId: string, asset: Pick<ProjectAsset, 'name' | 'path'>): void;
  /** Gives these shots the nodes that the shots beside them have; the view follows. */
  layOutShots(shots: readonly ShotKey[]): void;
  /** Lays the shots on the timeline of the director that the storyboard feeds, a new one if need be; answers its id. */
  fillDirector(storyboardId: string): string | undefined;
}

export interface SelectionVerbs {
  /**
   * Exactly these nodes and links are chosen from now on. An open panel follows; with `opensPanel` the properties of a
   * single node take the place of the chat too, and those of several, or none, the node tree.
   */
  choose(nodeIds: readonly string[], more?: { links?: readonly string[]; opensPanel?: boolean }): void;
  selectShot(shotId: string | null): void;
  /** Opens the node's group, chooses it and asks the view to show it. */
  focusNode(nodeId: string): void;
  /** Without a summary the old one goes. */
  setSfxRecommendation(nodeId: string, summary?: SfxRecommendation): void;
}

export interface GenerationVerbs {
  /**
   * Orders what the node makes, whatever its kind; a node that is being made already is left alone, and so is one that
   * would be made from what is still to come, unless it `mayBeEarly`, nor what another machine may be making, unless it `mayBePaid`. Reasons against it stand in the node afterwards.
   * Answers whether the order went out.
   */
  generateNode(
    nodeId: string,
    options?: OrderOptions & { mayBeEarly?: boolean; mayBePaid?: boolean },
  ): Promise<boolean>;
  /** Takes a sound of the library. Throws the reason, which then stands in the node too. */
  applyCatalogSfx(nodeId: string, entryId: string): Promise<void>;
  cancelReversePrompt(nodeId: string): Promise<void>;
  /** Has a model rewrite the prompt of a studio node. */
  enhanceStudioPrompt(nodeId: string): Promise<void>;
  cancelStudioEnhance(nodeId: string): Promise<void>;
  /** The user's own prompt again. */
  restoreStudioPrompt(nodeId: string): Promise<void>;
  /** Has a model fill the fields of a song; the answer grows before the eyes of `onStreamDelta`. */
  fillAiMusic(ask: {
    nodeId: string;
    prompt: string;
    chatModel?: string;
    onStreamDelta?(text: string): void;
  }): Promise<AiMusicDraft | null>;
}

export type CanvasStore = CanvasFacts & FileVerbs & EditVerbs & AddVerbs & SelectionVerbs & GenerationVerbs;

/** What the verbs of each file are made with. */
export interface StoreAccess {
  get(): CanvasStore;
  set(facts: Partial<CanvasFacts>): void;
}

/** What belongs to no canvas yet. */
export const NO_CANVAS = {
  nodes: [],
  edges: [],
  loadedProjectId: null,
  loadedEpisodeId: undefined,
  error: null,
  hasCanvasFile: null,
  isDirty: false,
  saveError: null,
  selectedNodeId: null,
  selectedShotId: null,
  canvasFocusNodeId: null,
  canUndo: false,
  sfxRecommendationByNodeId: {},
  quorvelEnhanceByNodeId: {},
} satisfies Partial<CanvasFacts>;

export const INITIAL_FACTS: CanvasFacts = {
  ...NO_CANVAS,
  loading: false,
  saving: false,
  saveStatus: 'idle',
  changeVersion: 0,
  canvasFocusSeq: 0,
  canvasFocusMove: 'centre',
};
