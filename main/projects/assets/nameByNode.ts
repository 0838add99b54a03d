/*
 * Gives assets the label of a canvas node that shows them, matched by project address. Canvases
 * are read together but gone through in the order of the folders, so the first labelled node that
 * shows a file names it. A canvas that cannot be read or parsed adds no names, and unmatched
 * assets come back as they were.
 */
import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { collectCanvasNodes, shownMedia } from '../../../common/canvas';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { readInWorkspace } from '../record/readInWorkspace';

/**
 * Tells of each file which node shows it: by "node-1718000000-S04.mp4" alone nobody knows it. The canvases lie in these
 * folders.
 */
export async function nameByNode(
  projectId: string,
  assets: readonly ProjectAsset[],
  folders: readonly string[],
): Promise<ProjectAsset[]> {
  if (assets.length === 0) return [];
  const names = new Map<string, string>();
  const texts = folders.map((folder) => readInWorkspace(folder, 'canvas.json').catch(() => undefined));
  for (const text of await Promise.all(texts)) {
    const canvas = text && tryParseJson(text);
    for (const { data = {} } of collectCanvasNodes(isPlainObject(canvas) && canvas.nodes)) {
      // A label of blanks alone becomes empty and is skipped, which leaves the file to a later
      // node.
      const name = textOf(data.label)?.replaceAll(/\s+/g, ' ').trim();
      if (!name) continue;
      for (const address of shownMedia(data)) if (!names.has(address)) names.set(address, name);
    }
  }
  return assets.map((asset) => {
    const nodeName = names.get(toProjectAssetUrl(projectId, asset));
    return nodeName ? { ...asset, nodeName } : asset;
  });
}
