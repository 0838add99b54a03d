import { isPlainObject, textOf } from '../../json';
import type { Cast } from '../../series/castInShot';
import { followLinks, type GraphNode, type RawGraph, shotOfLink, targetsOf } from '../canvasGraph';
import { spokenWords, VOICE_TYPES } from '../nodes/followLines';
import { type AiNodeType, isAiNodeType, nodeHasResult } from '../nodes/kinds';
import { orderOfMaking } from '../nodes/orderOfMaking';
import { nodeDisplayLabel } from '../nodes/readNodes';
import { readCastPictures } from './castPictures';
import { findAwaitedMedia, findFilmNodes } from './film';
import { findOutdated, type RetouchedMedia } from './findOutdated';
import { readGraph, type WholeGraph } from './MediaGraph';
import { hasTaken, type MadeFrom, sourcesIn } from './madeFrom';
import { findUnused } from './unused';

/** What no canvas holds. */
export interface MediaFacts {
  /** That of the series. */
  cast?: Cast;
  /** By node. */
  heldUp?: HeldUpNodes;
  retouched?: RetouchedMedia;
}

export type HeldUpNodes = Readonly<Record<string, HeldUp>>;

/** Why another order would make nothing, or should not go out unasked. */
export interface HeldUp {
  /**
   * The last order had no answer, and may be paid for already; there is no model for it, or no cloud storage; or the
   * service wants no order like it.
   */
  why: 'unanswered' | 'noModel' | 'noStorage' | 'refused';
  /** In the words of the service. */
  reason?: string;
}

/**
 * "missing" can be made. "empty" cannot, since nobody has said what it should be, and the film lacks it; where no film does,
 * it is "blank". "outdated" is older than what it was made from, or was set back. "unused" are those of removed shots.
 */
export type MediumState = 'unused' | 'done' | 'generating' | 'missing' | 'outdated' | 'empty' | 'blank';

export interface Medium {
  id: string;
  type: AiNodeType;
  /** Under which the user knows its node. */
  name: string;
  state: MediumState;
  /** Only where something is to be made. */
  heldUp?: HeldUp;
  /** Whether the film waits for it. */
  isAwaited: boolean;
  /** The names of what is to be made first: ordered now, it would be paid for, be out of date, and be paid for again. */
  waitsFor: readonly string[];
  /** The nodes of this canvas behind which it comes, those that wait themselves among them. */
  behind: readonly string[];
  /** It is there, and what it was made from is being made again, or is to be. */
  isPassing: boolean;
}

/** By node, in the order of the canvas. A voice whose shot says nothing is missing: there is nothing to make. */
export type MediaReading = ReadonlyMap<string, Medium>;

/**
 * How the media of a canvas stand: whoever shows, counts or orders them asks here. What takes longer than the states is
 * found out when somebody asks for it.
 */
export function readMediaState(
  canvas: RawGraph,
  { cast, heldUp = {}, retouched }: MediaFacts = {},
): MediaReading {
  const graph = readGraph(canvas);
  const nodes = graph.nodes.filter(({ type }) => isAiNodeType(type));
  const sources = new Map(nodes.map((node) => [node.id, sourcesIn(graph, node)]));
  const makersOf = (id: string) => (sources.get(id)?.makers ?? []).map(({ node }) => node);
  const order = orderOfMaking(sources.keys(), (id) => makersOf(id).map((maker) => maker.id));
  const outdated = findOutdated(nodes, sources, order, retouched);
  const unused = findUnused(graph);
  const isOfFilm = lazily(() => findFilmNodes(graph));
  const isAwaited = lazily(() => findAwaitedMedia(graph));
  const isSilent = lazily(() => findSilentRows(graph));

  /** Those that are there, or can be made. */
  const coming = new Set<string>();
  for (const id of order.ids) {
    const { isWritten = false, needs = [] } = sources.get(id) ?? {};
    const isFed = needs.every((need) => typeof need === 'string' || (need && coming.has(need.id)));
    if ((isWritten && isFed && !unused.has(id)) || isThere(graph.nodeOf(id)!)) coming.add(id);
  }
  const stateOf = (node: GraphNode): MediumState | undefined => {
    const { id, type, data = {} } = node;
    if (unused.has(id)) return 'unused';
    if (data.status === 'generating') return 'generating';
    if (nodeHasResult(type, data)) return outdated.all.has(id) ? 'outdated' : 'done';
    if (coming.has(id)) return 'missing';
    if (VOICE_TYPES.includes(type) && !spokenWords(node)[1].trim() && isSilent()(id)) return undefined;
    return type === 'digitalHuman' || isOfFilm()(node) ? 'empty' : 'blank';
  };

  const later = { isAwaited, first: lazily(findFirst) };
  const media = new Map<string, Medium>();
  for (const node of nodes) {
    const state = stateOf(node);
    if (!state) continue;
    const isToMake = state === 'missing' || state === 'outdated';
    media.set(node.id, new ReadMedium(node, state, isToMake ? heldUp[node.id] : undefined, later));
  }
  return media;

  function findFirst(): First {
    const castOf = cast && readCastPictures(graph, cast);
    const seenIn = new Map(
      nodes.map(({ id, type }) => [id, (type === 'aiImage' && castOf?.(id)) || []] as const),
    );
    const all = (id: string) => [
      ...makersOf(id),
      ...(seenIn.get(id) ?? []).flatMap(({ node }) => node ?? []),
    ];
    const { ids, closing } = castOf
      ? orderOfMaking(sources.keys(), (id) => all(id).map((maker) => maker.id))
      : order;
    const counts = (id: string, maker: GraphNode) =>
      !closing.get(id)?.has(maker.id) && !isMadeWithout(id, maker.id);
    // What nobody makes holds up nothing. A medium of a removed shot may still be at work.
    const due = nodes.flatMap(({ id, data }) => {
      const { state } = media.get(id) ?? {};
      return data?.status === 'generating' || state === 'missing' || state === 'outdated' ? id : [];
    });
    const uses = nodes.flatMap(({ id: target, type, data = {} }) => {
      const old =
        nodeHasResult(type, data) && isPlainObject(data.madeFrom) ? (data.madeFrom as MadeFrom) : {};
      const taken = sources.get(target)!.makers.filter((maker) => hasTaken(old, maker));
      return taken.flatMap(({ node }) => (counts(target, node) ? { source: node.id, target } : []));
    });
    // What was made from these will be out of date.
    const unsettled = followLinks(due, targetsOf(uses));
    const found: First = { nodes: new Map(), names: new Map(), unsettled };
    for (const id of ids) {
      const makers = all(id).filter((maker) => unsettled.has(maker.id) && counts(id, maker));
      const names = new Set([
        ...(seenIn.get(id) ?? []).flatMap(({ isComing, name }) => (isComing ? name : [])),
        // Where these wait themselves, what they wait for comes first.
        ...makers.flatMap((maker) => found.names.get(maker.id) ?? nameOf(maker)),
      ]);
      if (names.size === 0) continue;
      found.names.set(id, [...names]);
      found.nodes.set(
        id,
        makers.map((maker) => maker.id),
      );
    }
    return found;
  }

  /**
   * A picture is made without one that nobody will make, as it is in place of one that has failed. With one that may be paid
   * for already it would be paid for again. Where there is an older one, it is not made anew for the sake of that alone.
   */
  function isMadeWithout(id: string, maker: string): boolean {
    const { type, state } = media.get(id) ?? {};
    const { state: stateOfMaker, heldUp: { why = 'unanswered' } = {} } = media.get(maker) ?? {};
    if (type !== 'aiImage' || why === 'unanswered') return false;
    return stateOfMaker === 'missing' || state === 'missing' || outdated.changed.has(id);
  }
}

/** A plain object with functions of its own would take ten times as long, for thousands of nodes. */
class ReadMedium implements Medium {
  readonly id: string;
  readonly type: AiNodeType;

  constructor(
    private readonly node: GraphNode,
    readonly state: MediumState,
    readonly heldUp: HeldUp | undefined,
    private readonly later: { isAwaited(): (node: GraphNode) => boolean; first(): First },
  ) {
    this.id = node.id;
    this.type = node.type as AiNodeType;
  }
  get name() {
    return nameOf(this.node);
  }
  get isAwaited() {
    return this.later.isAwaited()(this.node);
  }
  get waitsFor() {
    return this.later.first().names.get(this.id) ?? [];
  }
  get behind() {
    return this.later.first().nodes.get(this.id) ?? [];
  }
  get isPassing() {
    return this.state === 'done' && this.later.first().unsettled.has(this.id);
  }
}

interface First {
  nodes: Map<string, readonly string[]>;
  names: Map<string, readonly string[]>;
  unsettled: ReadonlySet<string>;
}

const isThere = ({ type, data = {} }: GraphNode) => data.status === 'generating' || nodeHasResult(type, data);

/** Answers whether a node hangs on the rows of shots that say nothing: the user has cleared their lines. */
function findSilentRows({ nodes, edges }: WholeGraph): (nodeId: string) => boolean {
  const keyOf = (board: string, shot?: string) => JSON.stringify([board, shot]);
  const speaking = new Set(
    nodes.flatMap(({ id: board, data }) => {
      // Not in their normal form, which takes longer than all the rest.
      const shots: unknown[] = Array.isArray(data?.shots) ? data.shots : [];
      return shots.flatMap((shot) =>
        isPlainObject(shot) && textOf(shot.dialogue)?.trim() ? keyOf(board, textOf(shot.id)) : [],
      );
    }),
  );
  const rows = edges.filter((edge) => shotOfLink(edge) !== undefined);
  const spoken = new Set(
    rows.flatMap((row) => (speaking.has(keyOf(row.source, shotOfLink(row))) ? row.target : [])),
  );
  const ofRows = new Set(rows.map(({ target }) => target));
  return (nodeId) => ofRows.has(nodeId) && !spoken.has(nodeId);
}

const nameOf = ({ id, data = {} }: GraphNode) => nodeDisplayLabel({ id, data });

function lazily<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}
