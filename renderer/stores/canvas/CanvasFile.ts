import {
  type Canvas,
  type CanvasNode,
  mapNodes,
  readOpenCanvas,
  serializeCanvasDocument,
} from '../../../common/canvas';
import type { NamedPlace } from '../../../common/project';
import { t } from '../../language';
import { dataOf } from '../dataOf';

/** What others have changed: the canvas as this window knew it, and as it is now. Whoever takes it calls `know`. */
export interface CanvasNews {
  before: Canvas;
  now: Canvas;
  content: string;
}

interface NodeChange {
  nodeId: string;
  change(node: CanvasNode): CanvasNode;
}

const PATH = 'canvas.json';

let lastTurn: Promise<unknown> = Promise.resolve();

/** Reads and saves go one after the other: side by side, an answer could bring back what the other has changed. */
export function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = lastTurn.then(work);
  lastTurn = result.catch(() => undefined);
  return result;
}

/**
 * The canvas.json of a project or episode, and the text of it that the nodes of this window have grown from. The main
 * process merges a save with all that others have written since then.
 */
export class CanvasFile {
  /** "" while there is no file. */
  private text = '';
  /** What has been heard of it since: many jobs may end before the text is needed again. */
  private changes: NodeChange[] = [];
  private underWay: string | undefined;
  /** What `saveLast` has sent, until the file holds it. */
  private lastWords: string | undefined;
  /** What has been heard of the file since the last request went out: its answer may be older. */
  private heard: NodeChange[] = [];

  constructor(readonly place: NamedPlace) {}

  /** Answers also whether there is a file. Throws when it cannot be read, or holds no canvas. */
  async read(): Promise<{ hasFile: boolean; news?: CanvasNews }> {
    const file = { path: PATH, ...this.place };
    const { known } = this;
    this.heard = [];
    const { exists } = dataOf(await appBridge.file.exists(file), t('canvas.unreadable'));
    if (!exists) return { hasFile: false };
    const { content } = dataOf(await appBridge.file.open(file), t('canvas.unreadable'));
    if (!content) throw new Error(t('canvas.unreadable'));
    if (content === known) return { hasFile: true };
    return { hasFile: true, news: { before: read(known), now: this.upToDate(content), content } };
  }

  /** Throws when nothing could be written. */
  async save(content: string): Promise<CanvasNews | undefined> {
    this.heard = [];
    const request = { path: PATH, content, base: this.known, ...this.place };
    // Writing the text of thousands of nodes and sending it are two pieces of work, with room for others between them.
    await nextTask();
    this.underWay = content;
    this.lastWords = undefined;
    try {
      const answer = await appBridge.file.save(request);
      const { content: written = content } = dataOf(answer, t('common.saveFailed'));
      this.know(content);
      if (written === content) return undefined;
      return { before: read(content), now: this.upToDate(written), content: written };
    } finally {
      this.underWay = undefined;
    }
  }

  /**
   * For a page that ends: the request still arrives, after the one that may be under way. Such a page is told so twice:
   * when it is asked to go, and as it goes with hardly any time left. So what it has said already is not sent again.
   */
  saveLast(content: string): void {
    const base = this.lastWords ?? this.underWay ?? this.known;
    if (content === base) return;
    this.lastWords = content;
    appBridge.file
      .save({ path: PATH, content, base, ...this.place })
      .then((answer) => {
        dataOf(answer, t('common.saveFailed'));
        if (this.lastWords === content) this.know(content);
      })
      .catch(() => {
        if (this.lastWords === content) this.lastWords = undefined;
      });
  }

  /** The file's node has changed in this way, as the main process tells. */
  hear(change: NodeChange): void {
    this.heard.push(change);
    this.changes.push(change);
  }

  /** From now on the nodes hold all that is in this text. */
  know(content: string): void {
    this.text = content;
    this.lastWords = undefined;
    this.changes = [...this.heard];
  }

  /** An answer with what was heard while it was on its way. */
  private upToDate(content: string): Canvas {
    return read(this.heard.length > 0 ? applyChanges(content, this.heard) : content);
  }

  private get known(): string {
    if (this.changes.length > 0) this.text = applyChanges(this.text, this.changes);
    this.changes = [];
    return this.text;
  }
}

const nextTask = () => new Promise((resolve) => setTimeout(resolve));

let last: { text: string; canvas: Canvas } | undefined;

/** What was read last is mostly what the next news are compared with. */
function read(text: string): Canvas {
  if (!text) return { nodes: [], edges: [] };
  if (last?.text !== text) last = { text, canvas: readOpenCanvas(text) };
  return last.canvas;
}

function applyChanges(text: string, changes: readonly NodeChange[]): string {
  const { nodes, edges } = read(text);
  const concerned = new Set(changes.map(({ nodeId }) => nodeId));
  const changed = mapNodes(nodes, (node) =>
    concerned.has(node.id)
      ? changes.reduce((now, { nodeId, change }) => (nodeId === node.id ? change(now) : now), node)
      : node,
  );
  return changed === nodes ? text : serializeCanvasDocument(changed, edges);
}
