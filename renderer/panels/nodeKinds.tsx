/*
 * Gives every kind of canvas node its icon, its hue and the key of its name, so that places which
 * show a node agree. The record is typed over all of CanvasNodeType, so a new kind doesn't compile
 * until it has an entry here. NodeSign draws from the table, and isHeardKind asks it whether a
 * kind belongs to sound.
 */
import {
  AudioLines,
  Clapperboard,
  Film,
  FingerprintPattern,
  Footprints,
  Group,
  Image,
  ImageSparkles,
  ImageUpscale,
  type LucideIcon,
  MessagesSquare,
  Music,
  NotebookText,
  PencilSparkles,
  ScanFace,
  ScanText,
  Scissors,
  Speech,
  TableProperties,
} from 'lucide-react';
import type { CanvasNodeType } from '../../common/canvas';
import { joinClassNames } from '../widgets';
import './nodeKinds.css';

interface NodeKind {
  Icon: LucideIcon;
  /** What of a film it is: its hue. */
  sense: 'seen' | 'heard' | 'words';
  /**
   * A key for the translation, not the name itself. Some kinds borrow the text of a menu entry, as
   * aiVideoUpscale does.
   */
  nameKey: string;
}

/** One sign and one name for each kind of node, wherever it shows. */
export const NODE_KINDS: Record<CanvasNodeType, NodeKind> = {
  canvasScene: { Icon: NotebookText, sense: 'words', nameKey: 'canvas.group.nodeTypes.scene' },
  aiImage: { Icon: ImageSparkles, sense: 'seen', nameKey: 'canvas.aiImage.title' },
  aiText: { Icon: PencilSparkles, sense: 'words', nameKey: 'canvas.aiText.title' },
  aiAudio: { Icon: Speech, sense: 'heard', nameKey: 'canvas.aiAudio.title' },
  aiSfx: { Icon: Footprints, sense: 'heard', nameKey: 'canvas.aiSfx.title' },
  aiVoiceClone: { Icon: FingerprintPattern, sense: 'heard', nameKey: 'canvas.aiVoiceClone.title' },
  aiMultiDialogue: { Icon: MessagesSquare, sense: 'heard', nameKey: 'canvas.aiMultiDialogue.title' },
  aiMusic: { Icon: Music, sense: 'heard', nameKey: 'canvas.aiMusic.title' },
  aiVideo: { Icon: Film, sense: 'seen', nameKey: 'canvas.aiVideo.title' },
  aiVideoUpscale: { Icon: ImageUpscale, sense: 'seen', nameKey: 'canvas.context.addAiVideoUpscale' },
  ltxDirector: { Icon: Clapperboard, sense: 'seen', nameKey: 'canvas.ltxDirector.title' },
  quorvelStudio: { Icon: Scissors, sense: 'seen', nameKey: 'canvas.quorvelStudio.title' },
  digitalHuman: { Icon: ScanFace, sense: 'seen', nameKey: 'canvas.digitalHuman.title' },
  image: { Icon: Image, sense: 'seen', nameKey: 'canvas.imageNode.title' },
  video: { Icon: Film, sense: 'seen', nameKey: 'canvas.video.title' },
  audio: { Icon: AudioLines, sense: 'heard', nameKey: 'canvas.audioNode.title' },
  storyboard: { Icon: TableProperties, sense: 'words', nameKey: 'canvas.storyboard.title' },
  imageReversePrompt: {
    Icon: ScanText,
    sense: 'seen',
    nameKey: 'canvas.context.addImageReversePrompt',
  },
  nodeGroup: { Icon: Group, sense: 'words', nameKey: 'canvas.tree.nodeType.group' },
};

/**
 * Takes any string or none: an unknown kind finds no entry, and the answer is false. "aiMusic"
 * gives true, "storyboard" false.
 */
export const isHeardKind = (kind: string | undefined) =>
  NODE_KINDS[kind as CanvasNodeType]?.sense === 'heard';

/**
 * Hidden from screen readers, so the name has to stand beside it in words. Unlike isHeardKind it
 * needs a known kind, as the entry is taken apart at once.
 */
export function NodeSign({ kind, size = 16 }: { kind: CanvasNodeType; size?: number }) {
  const { Icon, sense } = NODE_KINDS[kind];
  return <Icon size={size} className={joinClassNames('node-sign', `tl-sense--${sense}`)} aria-hidden />;
}
