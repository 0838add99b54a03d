import type { ProjectAsset } from '../../../common/assets';
import { type CanvasNodeData, isNodeOf } from '../../../common/canvas';
import {
  appendDirectorAudioSegment,
  appendDirectorImageSegment,
  appendDirectorVideoSegment,
  directorScalarsOf,
  insertDirectorAudioSegmentAt,
  insertDirectorImageSegmentInGap,
  insertDirectorVideoSegmentAt,
  type TimelineGap,
  wholeFrames,
} from '../../../common/generation';
import { findCanvasNode, measureMedia, rememberCanvas, useCanvasStore } from '../../stores';

type Director = CanvasNodeData['ltxDirector'];

/** All that an edit of a director's timeline may change. */
export function directorPatch(data: Director): Partial<Director> {
  return { ...directorScalarsOf(data), timelineData: data.timelineData };
}

/**
 * For work that ends later than it starts: the way to edit one director as it is then, whatever is chosen by that time.
 * Nothing happens once its canvas has closed.
 */
export function laterEditOf(nodeId: string): (change: (data: Director) => Partial<Director>) => void {
  const isOpen = rememberCanvas(useCanvasStore.getState);
  return (change) => {
    const { nodes, patchNodeData } = useCanvasStore.getState();
    const node = findCanvasNode(nodes, nodeId);
    if (isOpen() && isNodeOf(node, 'ltxDirector')) patchNodeData(nodeId, change(node.data));
  };
}

/** Puts a file of the project on the timeline: into the gap it was chosen for, else where there is room. */
export async function addAsset(
  nodeId: string,
  assetUrl: string,
  { type, name: fileName, size: fileSize }: Pick<ProjectAsset, 'type' | 'name' | 'size'>,
  gap?: TimelineGap,
): Promise<void> {
  const edit = laterEditOf(nodeId);
  const media = { assetUrl, fileName, fileSize };
  if (type === 'image') {
    return edit((data) =>
      directorPatch(
        gap
          ? insertDirectorImageSegmentInGap(data, media, gap.frameStart, gap.frameEnd)
          : appendDirectorImageSegment(data, media),
      ),
    );
  }
  const isSound = type === 'audio';
  // One that cannot be measured is a second long.
  const seconds = await measureMedia({ url: assetUrl, kind: isSound ? 'audio' : 'video' }).catch(() => 0);
  edit((data) => {
    const frames = seconds > 0 ? wholeFrames(seconds * data.frame_rate) : undefined;
    if (isSound) {
      const sound = { ...media, audioDurationFrames: frames };
      return directorPatch(
        gap
          ? insertDirectorAudioSegmentAt(data, sound, gap.frameStart)
          : appendDirectorAudioSegment(data, sound),
      );
    }
    const film = { ...media, videoDurationFrames: frames };
    return directorPatch(
      gap ? insertDirectorVideoSegmentAt(data, film, gap.frameStart) : appendDirectorVideoSegment(data, film),
    );
  });
}
