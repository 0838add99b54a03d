import type { StudioTab } from '../StudioTab';
import { siteOf } from '../sites';

/** The page and those in its frames, without the ones that the browser keeps apart. Nodes are named by their place. */
interface Snapshot {
  strings: string[];
  documents: {
    documentURL: number;
    nodes: { nodeName: number[]; contentDocumentIndex: { index: number[]; value: number[] } };
    /** Of the nodes that have a place on the page; as x, y, width and height. */
    layout: { nodeIndex: number[]; bounds: [number, number, number, number][] };
  }[];
}

interface Metrics {
  cssLayoutViewport: { pageX: number; pageY: number; clientWidth: number; clientHeight: number };
}

const FRAMES = new Set(['IFRAME', 'FRAME', 'OBJECT', 'EMBED', 'FENCEDFRAME']);

/**
 * Whether a picture of the tab would show a page of another site in a frame, with what the user alone may see there.
 * Scripts read nothing in such frames, but an allowed page can hold any.
 */
export async function showsOtherSites(tab: StudioTab, sites: readonly string[]): Promise<boolean> {
  const { cssLayoutViewport: view } = await tab.send<Metrics>('Page.getLayoutMetrics');
  const { documents, strings } = await tab.send<Snapshot>('DOMSnapshot.captureSnapshot', {
    computedStyles: [],
  });
  const isForeign = (at = -1): boolean => {
    const inside = documents[at];
    if (!inside) return true;
    const site = siteOf(strings[inside.documentURL] ?? '');
    // Without a site of its own it is a part of the page around it.
    return (site !== undefined && !sites.includes(site)) || holdsForeign(at);
  };
  const holdsForeign = (at: number): boolean => {
    const { nodes, layout } = documents[at]!;
    const { index, value } = nodes.contentDocumentIndex;
    const contents = new Map(index.map((node, place) => [node, value[place]]));
    return layout.nodeIndex.some((node, place) => {
      if (!FRAMES.has(strings[nodes.nodeName[node]!]!.toUpperCase())) return false;
      const [x, y, width, height] = layout.bounds[place]!;
      const [left, top] = [x - view.pageX, y - view.pageY];
      const isAway =
        at === 0 &&
        (left + width <= 0 || top + height <= 0 || left >= view.clientWidth || top >= view.clientHeight);
      return width > 1 && height > 1 && !isAway && isForeign(contents.get(node));
    });
  };
  return holdsForeign(0);
}
