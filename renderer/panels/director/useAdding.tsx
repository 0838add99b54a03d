/*
 * Offers one picker for each kind of media and passes the chosen asset to `addAsset`, along with
 * the gap that the last `openPicker` call left in a ref.
 */
import { useRef, useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { TimelineGap } from '../../../common/generation';
import { useAssetPicker } from '../fields';
import { addAsset } from './addAsset';
import type { MediaKind } from './TimelineGaps';

/** Files of the project for the timeline. Each lands in the node, and the gap, that it was chosen for. */
export function useAdding(nodeId: string) {
  const gap = useRef<TimelineGap>(undefined);
  // A count, not a flag: when one of two running additions ends, 1 is left and `isAdding` stays
  // true.
  const [adding, setAdding] = useState(0);
  async function add(url: string, asset: ProjectAsset): Promise<void> {
    setAdding((count) => count + 1);
    // The gap is read as the call starts, so a picker opened meanwhile doesn't redirect this file.
    await addAsset(nodeId, url, asset, gap.current).finally(() => setAdding((count) => count - 1));
  }
  const kinds = {
    image: useAssetPicker('image', add),
    video: useAssetPicker('video', add),
    audio: useAssetPicker('audio', add),
  };
  return {
    isAdding: adding > 0,
    openPicker(kind: MediaKind, into?: TimelineGap): void {
      // Without `into`, this clears the gap of an earlier opening.
      gap.current = into;
      kinds[kind].openAssetPicker();
    },
    pickers: (
      <>
        {kinds.image.assetPicker}
        {kinds.video.assetPicker}
        {kinds.audio.assetPicker}
      </>
    ),
  };
}
