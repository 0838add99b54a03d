/*
 * Picks one version out of a plan document, working on text alone without touching files. Markdown
 * is cut at its version headings, while a canvas is filtered by the groups whose id, label or
 * nodeGroup names a version. Two quick checks tell whether a document has versions at all, and the
 * two selecting functions return the new text or throw if the chosen version is absent. A reduced
 * canvas is validated against its earlier state before it is returned.
 */
import {
  type CanvasEnvelope,
  isCanvasDocument,
  normalizeCanvasDocument,
  validateCanvasDocument,
} from '../../../common/canvas';
import { isPlainObject, parseJson } from '../../../common/json';
import { VERSION_HEADING_PATTERN } from '../../../common/storyboard';

/**
 * Unanchored, so it also finds the name inside a label such as "Plan VERSION_002". Without the g
 * flag, test() keeps no position between calls.
 */
const VERSION = /VERSION_\d{3}/;

export function hasVersionSections(markdown: string): boolean {
  return VERSION_HEADING_PATTERN.test(markdown);
}

/** What stands before the versions, and the chosen version without its heading. */
export function selectVersionSection(markdown: string, version: string): string {
  // The flags are given anew because matchAll requires g.
  const headings = [...markdown.matchAll(new RegExp(VERSION_HEADING_PATTERN, 'gim'))];
  if (headings.length === 0) return markdown;
  const at = headings.findIndex((heading) => heading[1] === version);
  const heading = headings[at];
  if (!heading) throw new Error(`Artifact does not contain selected version ${version}`);

  // The body starts at the line break that ends the heading, which drops words after the version
  // name. It is -1 when the heading is the last line, and the body is then empty.
  const endOfLine = markdown.indexOf('\n', heading.index);
  const end = headings[at + 1]?.index ?? markdown.length;
  const preamble = markdown.slice(0, headings[0]!.index).trimEnd();
  const body = endOfLine < 0 ? '' : markdown.slice(endOfLine, Math.max(end, endOfLine));
  // Only whole blank lines are removed at the front, so "\n\n  indented\n" becomes "  indented"
  // with its indentation.
  const pieces = [preamble, body.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd()];
  return `${pieces.filter((piece) => piece !== '').join('\n\n')}\n`;
}

/** Cut off while it was written, or spoiled by another program. */
export class UnreadableCanvas extends Error {}

function parseCanvas(text: string, malformed?: string): CanvasEnvelope {
  let value: unknown;
  try {
    value = parseJson(text);
  } catch (error) {
    throw malformed ? new UnreadableCanvas(malformed) : error;
  }
  if (!isCanvasDocument(value)) throw new UnreadableCanvas('Invalid canvas.json: nodes/edges are required');
  return value;
}

type Node = Record<string, unknown> & { data: Record<string, unknown> };

/** Groups once held one version each. */
function groupsOf(canvas: CanvasEnvelope): Node[] {
  return nodesOf(canvas).filter(({ type }) => type === 'group' || type === 'nodeGroup');
}

/**
 * Works on copies in which `data` is an object in every case, so later code can read data.label
 * without checks. Entries that are not objects drop out.
 */
function nodesOf({ nodes }: CanvasEnvelope): Node[] {
  return nodes
    .filter(isPlainObject)
    .map((node) => ({ ...node, data: isPlainObject(node.data) ? node.data : {} }));
}

const namesOf = ({ id, data }: Node) => [id, data.label, data.nodeGroup].map((name) => String(name ?? ''));

export function canvasHasVersionGroups(text: string): boolean {
  const canvas = parseCanvas(text, 'Invalid canvas.json: malformed JSON');
  return groupsOf(canvas).some((group) => namesOf(group).some((name) => VERSION.test(name)));
}

/** The nodes of the chosen version's group, without the group. */
export function stageCanvasVersion(
  text: string,
  version: string,
  context: { projectType?: string; aspectRatio?: string },
): string {
  const canvas = parseCanvas(text);
  const write = (document: CanvasEnvelope) => `${JSON.stringify(document, null, 2)}\n`;
  // A canvas without version groups keeps all its nodes and is merely formatted anew.
  if (!canvasHasVersionGroups(text)) return write(canvas);

  // An id or nodeGroup must equal the version, but a label need only contain it. Several groups
  // may match, and the nodes of all of them are kept.
  const selected = groupsOf(canvas).filter(
    (group) => namesOf(group).includes(version) || String(group.data.label ?? '').includes(version),
  );
  if (selected.length === 0) throw new Error(`Canvas does not contain nodeGroup for ${version}`);
  // Includes the version name itself, because a node may point to its version by name instead of
  // by the group's id.
  const groupIds = new Set<unknown>([version, ...selected.map(({ id }) => id)]);
  const groupNodeIds = new Set(selected.map(({ id }) => id));
  // One matching reference out of the four is enough. Nodes that belong to no group are dropped
  // along with those of other versions.
  const kept = nodesOf(canvas).filter(
    ({ id, parentId, groupId, data }) =>
      !groupNodeIds.has(id) &&
      [parentId, groupId, data.nodeGroup, data.groupId].some((group) => groupIds.has(group)),
  );
  const keptIds = new Set<unknown>([...kept.map(({ id }) => id)]);
  // The group is gone, so references to it are removed from the kept nodes, and edges stay only if
  // both ends do.
  const result: CanvasEnvelope = {
    ...canvas,
    nodes: kept.map(
      ({
        parentId: _parent,
        groupId: _group,
        data: { nodeGroup: _own, groupId: _id, ...data },
        ...node
      }) => ({
        ...node,
        data,
      }),
    ),
    edges: canvas.edges.filter(
      (edge) => isPlainObject(edge) && keptIds.has(edge.source) && keptIds.has(edge.target),
    ),
  };
  assertNothingBroken(canvas, result, context);
  return write(result);
}

/** Faults that the canvas had before, such as a node still without a prompt, must not keep a project from opening. */
function assertNothingBroken(before: CanvasEnvelope, after: CanvasEnvelope, context: object): void {
  const faultsOf = (canvas: CanvasEnvelope) =>
    validateCanvasDocument(normalizeCanvasDocument(canvas, context), context).errors;
  // Faults are compared by message without their path, so an old fault is still recognised if it
  // is reported at another place after nodes were removed.
  const known = new Set(faultsOf(before).map(({ message }) => message));
  const fresh = faultsOf(after).filter(({ message }) => !known.has(message));
  if (fresh.length === 0) return;
  const summary = fresh.slice(0, 3).map(({ path, message }) => `${path}: ${message}`);
  throw new Error(`Invalid staged canvas.json: ${summary.join('; ')}`);
}
