import type {
  CanvasSurroundings,
  NodeOrder,
  NodeOrderChannel,
  NodeOrderRequests,
  OrderHelpers,
} from '../../../common/canvas';
import { LIP_SYNC_MODEL, MULTI_DIALOGUE_MODEL_ID } from '../../../common/settings';
import { t, uiLanguage } from '../../language';
import { useProjectStore } from '../projects/useProjectStore';
import { selectAspectRatio } from '../projects/visualSpec';
import { resolveModelForType } from '../settings/modelChoice';
import { useSettingsStore } from '../settings/useSettingsStore';
import { measureMedia } from './measureMedia';
import { splitSourceAtSceneCuts } from './sourceVideo';

/** What new nodes take from the open project and the settings. */
export function canvasSurroundings(): CanvasSurroundings {
  return {
    aspectRatio: selectAspectRatio(useProjectStore.getState()),
    modelFor: resolveModelForType,
    translate: t,
    language: uiLanguage,
  };
}

export function createOrderHelpers(): OrderHelpers {
  return {
    ...canvasSurroundings(),
    measure: measureMedia,
    planSegments: splitSourceAtSceneCuts,
    async checkModel(id, type) {
      const settings = useSettingsStore.getState();
      if (id === LIP_SYNC_MODEL) return settings.checkInfinitalkAvailable();
      if (id === MULTI_DIALOGUE_MODEL_ID) return settings.checkIndextts2McAvailable();
      if (!settings.availableModels) await settings.loadModels();
      return { available: settings.getModelsByType(type).some((model) => model.id === id) };
    },
  };
}

type OrderAnswer = { success: true; taskId?: string } | { success: false; error: string };

/** Sends an order; its kind says where to. */
export function sendNodeOrder({ channel, request }: NodeOrder): Promise<OrderAnswer> {
  return (SEND[channel] as (request: unknown) => Promise<OrderAnswer>)(request);
}

const SEND: {
  [Channel in NodeOrderChannel]: (request: NodeOrderRequests[Channel]) => Promise<OrderAnswer>;
} = {
  'image:generate': (request) => appBridge.image.generate(request),
  'image:reversePrompt': (request) => appBridge.image.reversePrompt(request),
  'text:generate': (request) => appBridge.text.generate(request),
  'audio:generate': (request) => appBridge.audio.generate(request),
  'sfx:generate': (request) => appBridge.sfx.generate(request),
  'voice-clone:generate': (request) => appBridge.voiceClone.generate(request),
  'multi-dialogue:generate': (request) => appBridge.multiDialogue.generate(request),
  'ai-music:generate': (request) => appBridge.aiMusic.generate(request),
  'video:generate': (request) => appBridge.video.generate(request),
  'lipSync:generate': (request) => appBridge.lipSync.generate(request),
};
