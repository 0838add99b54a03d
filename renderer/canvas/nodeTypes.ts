/*
 * Maps each kind of node to the component that draws it and loads the style sheets nodes.css and
 * far.css as a side effect. The keys are the values of a node's type, by which React Flow picks
 * the component. The map is built once at module level and so keeps its identity between renders,
 * as React Flow expects of its node types.
 */
import type { ComponentType } from 'react';
import type { CanvasNodeType } from '../../common/canvas';
import { AiAudioNode } from './nodes/AiAudioNode';
import { AiImageNode } from './nodes/AiImageNode';
import { AiMultiDialogueNode } from './nodes/AiMultiDialogueNode';
import { AiMusicNode } from './nodes/AiMusicNode';
import { AiSfxNode } from './nodes/AiSfxNode';
import { AiTextNode } from './nodes/AiTextNode';
import { AiVideoNode } from './nodes/AiVideoNode';
import { AiVideoUpscaleNode } from './nodes/AiVideoUpscaleNode';
import { AiVoiceCloneNode } from './nodes/AiVoiceCloneNode';
import { AudioMediaNode } from './nodes/AudioMediaNode';
import { CanvasSceneNode } from './nodes/CanvasSceneNode';
import { DigitalHumanNode } from './nodes/DigitalHumanNode';
import { ImageMediaNode } from './nodes/ImageMediaNode';
import { ImageReversePromptNode } from './nodes/ImageReversePromptNode';
import { LtxDirectorNode } from './nodes/LtxDirectorNode';
import { NodeGroupNode } from './nodes/NodeGroupNode';
import { QuorvelStudioNode } from './nodes/QuorvelStudioNode';
import { StoryboardNode } from './nodes/StoryboardNode';
import { VideoMediaNode } from './nodes/VideoMediaNode';
import type { NodeViewProps } from './parts/canvasNode';
import './nodes.css';
import './far.css';

/**
 * Goes through every CanvasNodeType, so a kind added there without a view here fails to compile.
 * Each component must also take the props of its own kind, so two views with differing data cannot
 * be swapped unnoticed.
 */
type NodeViews = { [Kind in CanvasNodeType]: ComponentType<NodeViewProps<Kind>> };

/** What draws each kind of node. Their colours are those of the class "canvas-view", which an element above them has. */
export const canvasNodeTypes: NodeViews = {
  canvasScene: CanvasSceneNode,
  aiImage: AiImageNode,
  aiText: AiTextNode,
  aiAudio: AiAudioNode,
  aiSfx: AiSfxNode,
  aiVoiceClone: AiVoiceCloneNode,
  aiMultiDialogue: AiMultiDialogueNode,
  aiMusic: AiMusicNode,
  aiVideo: AiVideoNode,
  aiVideoUpscale: AiVideoUpscaleNode,
  ltxDirector: LtxDirectorNode,
  quorvelStudio: QuorvelStudioNode,
  digitalHuman: DigitalHumanNode,
  image: ImageMediaNode,
  video: VideoMediaNode,
  audio: AudioMediaNode,
  storyboard: StoryboardNode,
  imageReversePrompt: ImageReversePromptNode,
  nodeGroup: NodeGroupNode,
};
