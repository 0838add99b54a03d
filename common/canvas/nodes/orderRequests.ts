import type { LtxDirectorScalars } from '../../generation/director/scalars';
import type { LtxDirectorTimeline } from '../../generation/director/timeline';
import type { QuorvelStudioRequest } from '../../generation/studio/studioRequest';
import type { ImageQuality, VideoSize } from '../../visualSpec';
import type { MadeFrom } from '../media/madeFrom';

/** The place of the result. */
export interface OrderPlace {
  projectId: string;
  nodeId: string;
  /** Absent for the canvas of the project itself. */
  episodeId?: string;
}

/** How the job is listed, and where its result goes. */
export interface ForNode extends OrderPlace {
  label: string;
  /** What the order has taken from the canvas: the task keeps it, so that one that was refused is known again. */
  orderedFrom?: MadeFrom;
}

/** What the main process is asked for a node, by channel. */
export interface NodeOrderRequests {
  'image:generate': ForNode & {
    prompt: string;
    referenceImageDataUrls: string[];
    /**
     * What the prompt and the shot name besides: behind the others, as far as there is room. Nobody has chosen these, so
     * one whose file is gone holds up nothing.
     */
    otherReferenceUrls?: string[];
    model: string;
    /** As "1280x720". */
    size?: string;
    quality: ImageQuality;
    /** For a run: what is said in place of the pictures, should the gateway refuse them. */
    promptWithoutPictures?: string;
  };
  'text:generate': ForNode & { prompt: string; skillId?: string; model: string };
  'audio:generate': ForNode & {
    prompt: string;
    voice?: string;
    speed: number;
    responseFormat: string;
    model: string;
  };
  /** Without `skipCatalog` a sound of the library that fits is taken first. */
  'sfx:generate': ForNode & { prompt: string; model: string; duration: number; skipCatalog?: boolean };
  'voice-clone:generate': ForNode & { prompt: string; audioPath: string; model: string };
  'multi-dialogue:generate': ForNode & { prompt: string; audioPaths: string[]; model: string };
  'ai-music:generate': ForNode & {
    model: string;
    duration: number;
    bpm: number;
    timesignature: string;
    language: string;
    caption: string;
    lyrics: string;
    tags: string[];
    negativePrompt?: string;
    seed?: number;
  };
  'video:generate': ForNode &
    Pick<VideoSize, 'width' | 'height'> &
    Partial<Pick<VideoSize, 'ratio' | 'resolution'>> & {
      prompt: string;
      model: string;
      /** Seconds. */
      duration?: number;
      /** The pictures to start from. */
      imageUrls?: string[];
      /** For a run: what is said in place of the pictures, should the gateway refuse them. */
      promptWithoutPictures?: string;
      /** The film to upscale. */
      videoUrl?: string;
      ltxDirectorTimeline?: LtxDirectorTimeline;
      ltxDirectorScalars?: LtxDirectorScalars;
      quorvelStudio?: QuorvelStudioRequest;
    };
  'lipSync:generate': ForNode & {
    imagePath: string;
    audioPath: string;
    model: string;
    width?: number;
    height?: number;
    duration?: number;
  };
  'image:reversePrompt': OrderPlace & { imageUrl: string; model?: string };
}
export type NodeOrderChannel = keyof NodeOrderRequests;

export type NodeOrder = {
  [Channel in NodeOrderChannel]: {
    channel: Channel;
    request: NodeOrderRequests[Channel];
    /** What the node holds from now on: inputs that its links brought, and choices that were made for it. */
    nodePatch: Record<string, unknown>;
  };
}[NodeOrderChannel];
