import { AiMultiDialoguePropertiesPanel } from './dialogue/AiMultiDialoguePropertiesPanel';
import { LtxDirectorDock } from './director/LtxDirectorDock';
import { LtxDirectorPropertiesPanel } from './director/LtxDirectorPropertiesPanel';
import { AiVideoPropertiesPanel } from './film/AiVideoPropertiesPanel';
import { VideoUpscalePanel } from './film/VideoUpscalePanel';
import { NodeGroupPropertiesPanel } from './group/NodeGroupPropertiesPanel';
import { AiMusicDock } from './music/AiMusicDock';
import { AiMusicPropertiesPanel } from './music/AiMusicPropertiesPanel';
import type { NodeDocks, NodePanels } from './panelTypes';
import { AiImagePropertiesPanel } from './picture/AiImagePropertiesPanel';
import { ImageReversePromptPanel } from './picture/ImageReversePromptPanel';
import { DigitalHumanPropertiesPanel } from './presenter/DigitalHumanPropertiesPanel';
import { CanvasScenePropertiesPanel } from './scene/CanvasScenePropertiesPanel';
import { AudioPropertiesPanel, ImagePropertiesPanel, VideoPropertiesPanel } from './scene/mediaPanels';
import { AiSfxPropertiesPanel } from './sound/AiSfxPropertiesPanel';
import { AiAudioPropertiesPanel } from './speech/AiAudioPropertiesPanel';
import { AiVoiceClonePropertiesPanel } from './speech/AiVoiceClonePropertiesPanel';
import { StoryboardPropertiesPanel } from './storyboard/StoryboardPropertiesPanel';
import { QuorvelStudioDock } from './studio/QuorvelStudioDock';
import { QuorvelStudioPropertiesPanel } from './studio/QuorvelStudioPropertiesPanel';
import { AiTextPropertiesPanel } from './text/AiTextPropertiesPanel';

/** The panel of each kind of node. A kind that is not here has none yet. */
export const NODE_PANELS: NodePanels = {
  aiAudio: AiAudioPropertiesPanel,
  aiSfx: AiSfxPropertiesPanel,
  aiVoiceClone: AiVoiceClonePropertiesPanel,
  aiMultiDialogue: AiMultiDialoguePropertiesPanel,
  aiMusic: AiMusicPropertiesPanel,
  digitalHuman: DigitalHumanPropertiesPanel,
  nodeGroup: NodeGroupPropertiesPanel,
  aiImage: AiImagePropertiesPanel,
  aiVideo: AiVideoPropertiesPanel,
  canvasScene: CanvasScenePropertiesPanel,
  image: ImagePropertiesPanel,
  video: VideoPropertiesPanel,
  audio: AudioPropertiesPanel,
  storyboard: StoryboardPropertiesPanel,
  aiText: AiTextPropertiesPanel,
  imageReversePrompt: ImageReversePromptPanel,
  aiVideoUpscale: VideoUpscalePanel,
  ltxDirector: LtxDirectorPropertiesPanel,
  quorvelStudio: QuorvelStudioPropertiesPanel,
};

/** Kinds that are worked on in a wide place under the canvas as well; the first one counts. */
export const NODE_DOCKS: NodeDocks = {
  aiMusic: AiMusicDock,
  ltxDirector: LtxDirectorDock,
  quorvelStudio: QuorvelStudioDock,
};
