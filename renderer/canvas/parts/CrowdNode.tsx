import { type CSSProperties, memo } from 'react';
import { toThumbnailUrl } from '../../../common/assets';
import { type CanvasNodeType, nodeVideoUrl, pictureOf } from '../../../common/canvas';
import { NODE_KINDS } from '../../panels';
import { joinClassNames, useMediaPageUrl } from '../../widgets';

/** As wide as a node is on the screen at most, when it is one of a crowd. */
const PICTURE_WIDTH = 80;

interface CrowdLook {
  look: 'picture' | 'print' | 'film' | 'sound';
  isEmpty: boolean;
  url?: string;
}

/** With other places for links than one at each side, or more than one look. */
const OWN_SHAPES: readonly CanvasNodeType[] = [
  'aiVoiceClone',
  'aiMultiDialogue',
  'imageReversePrompt',
  'aiVideoUpscale',
];

/**
 * Nothing for those that are drawn whole in a crowd too: what is being made, or has failed, and words, as only so it is
 * seen how high new ones are.
 */
export function crowdLook(type: CanvasNodeType, data: object): CrowdLook | undefined {
  const node = { id: '', position: { x: 0, y: 0 }, type, data: data as Record<string, unknown> };
  const { status } = node.data;
  const { sense } = NODE_KINDS[type];
  if (sense === 'words' || OWN_SHAPES.includes(type)) return undefined;
  if (status === 'generating' || status === 'error') return undefined;
  if (sense === 'heard') return { look: 'sound', isEmpty: !node.data.resultAudioPath && !node.data.audioUrl };
  const picture = pictureOf(node);
  const url = (picture ?? nodeVideoUrl(node)).trim();
  const look = type === 'image' ? 'print' : picture === undefined ? 'film' : 'picture';
  return { look, isEmpty: !url, url };
}

/**
 * A node among a thousand, as it is seen from afar: one box with a ground in place of thirty elements. A browser paints
 * all that is in sight for every step of a move. It is as large as the node, so that the graph widget sees no change.
 */
export const CrowdNode = memo(function CrowdNode({
  look,
  isEmpty,
  url,
  height,
}: CrowdLook & { height: number }) {
  const address = useMediaPageUrl(url);
  const picture = address && toThumbnailUrl(address, PICTURE_WIDTH * (globalThis.devicePixelRatio || 1));
  return (
    <div
      className={joinClassNames('crowd-node', `crowd-node--${look}`, isEmpty && 'crowd-node--empty')}
      style={{ height, ...(picture && { '--picture': `url(${JSON.stringify(picture)})` }) } as CSSProperties}
    >
      {/* The graph widget reads from the page where links begin and end. */}
      <i className="target" data-handleid="target" data-handlepos="left" />
      <i className="source" data-handleid="source" data-handlepos="right" />
    </div>
  );
});

/** Whether the graph widget's element holds one. */
export const isOneOfCrowd = (node: HTMLElement) =>
  node.firstElementChild?.classList.contains('crowd-node') === true;
