import type { AssetExportRequest } from '../../../bridge';
import { findMediaAddresses, nodeDisplayLabel, REMEMBERED_FIELDS, shownMedia } from '../../../common/canvas';
import { fitForWindows, toNamePart } from '../../../common/paths';

type ExportedNode = AssetExportRequest['nodes'][number];

export interface PlannedAsset {
  assetUrl: string;
  /** A folder for each group around the node, then a name after the node. */
  zipPath: string;
}

/** Scenes and groups make nothing of their own. */
const WITHOUT_FILES = ['canvasScene', 'nodeGroup'];

/**
 * All files that the nodes of a canvas name, and where an archive keeps them. What a node shows comes under its name alone,
 * whoever else refers to it.
 */
export function planAssetExport(
  nodes: readonly ExportedNode[],
  ungroupedFolderName = 'Ungrouped',
): PlannedAsset[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const taken = new Set<string>();
  const shown = new Set(nodes.flatMap(({ data }) => shownMedia(data ?? {})));
  return nodes.flatMap((node) => {
    if (WITHOUT_FILES.includes(node.type)) return [];
    const data = { ...node.data };
    // What it was once made from is none of its files.
    for (const field of REMEMBERED_FIELDS) delete data[field];
    const own = shownMedia(data);
    const addresses = findMediaAddresses(JSON.stringify(data), 'asset').filter(
      (address) => own.includes(address) || !shown.has(address),
    );
    const folders = groupNames(node, byId);
    const folder = folders.length > 0 ? folders.join('/') : toFileName(ungroupedFolderName);
    const name = toFileName(nodeDisplayLabel(node));
    return addresses.map((assetUrl, index) => {
      const number = addresses.length > 1 ? `_${index + 1}` : '';
      return { assetUrl, zipPath: freePath(`${folder}/${name}${number}`, extensionOf(assetUrl), taken) };
    });
  });
}

/** A text as the name of a file or folder, whatever system unpacks it. */
export function toFileName(text: string): string {
  // Names of dots alone lead out of the folder.
  return fitForWindows(toNamePart(text).replace(/^\.+$/, '_')) || 'untitled';
}

/** The outermost first. */
function groupNames(node: ExportedNode, byId: ReadonlyMap<string, ExportedNode>): string[] {
  const around = new Set<ExportedNode>();
  for (let at = byId.get(node.parentId ?? ''); at && !around.has(at); at = byId.get(at.parentId ?? '')) {
    around.add(at);
  }
  return [...around]
    .filter(({ type }) => type === 'nodeGroup')
    .map((group) => toFileName(nodeDisplayLabel(group)))
    .reverse();
}

function extensionOf(assetUrl: string): string {
  return /[^/](\.\w+)(?:[?#].*)?$/.exec(assetUrl)?.[1] ?? '.bin';
}

/** Many systems take names that differ only in capitals for one. */
export function freePath(path: string, extension: string, taken: Set<string>): string {
  let free = path + extension;
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${path}_${number}${extension}`;
  taken.add(free.toLowerCase());
  return free;
}
