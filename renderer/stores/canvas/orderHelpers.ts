/*
 * Links the canvas nodes to the rest of the renderer when media is ordered. One part gathers what
 * a node needs beforehand: the settings and project values of the moment, plus functions that
 * measure media, cut films, read the cast and check a model. The other part takes a finished order
 * and passes its request to the bridge call of its channel. The only state kept here is a map of
 * cast readings still under way, shared by all callers.
 */
import type {
  CanvasSurroundings,
  NodeOrder,
  NodeOrderChannel,
  NodeOrderRequests,
  OrderHelpers,
} from '../../../common/canvas';
import { type Cast, isSeriesWorkspace } from '../../../common/series';
import { LIP_SYNC_MODEL, MULTI_DIALOGUE_MODEL_ID } from '../../../common/settings';
import { t, uiLanguage } from '../../language';
import { dataOf } from '../dataOf';
import { useProjectStore } from '../projects/useProjectStore';
import { selectAspectRatio } from '../projects/visualSpec';
import { resolveModelForType } from '../settings/modelChoice';
import { useSettingsStore } from '../settings/useSettingsStore';
import { measureMedia } from './measureMedia';
import { splitSourceAtSceneCuts } from './sourceVideo';

/** What new nodes take from the open project and the settings. */
export function canvasSurroundings(): CanvasSurroundings {
  // The aspect ratio is a value of this moment, while the model choice, the translation and the
  // language are handed on as functions and so answer for the time they are called.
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
    readCast,
    async checkModel(id, type) {
      const settings = useSettingsStore.getState();
      // These two models have availability checks of their own, so they must be caught before the
      // search in the model list.
      if (id === LIP_SYNC_MODEL) return settings.checkInfinitalkAvailable();
      if (id === MULTI_DIALOGUE_MODEL_ID) return settings.checkIndextts2McAvailable();
      if (!settings.availableModels) await settings.loadModels();
      return { available: settings.getModelsByType(type).some((model) => model.id === id) };
    },
  };
}

/**
 * Holds a reading only while it runs: its entry goes when it settles, whether it succeeded or
 * failed.
 */
const readings = new Map<string, Promise<Cast>>();

/** Read anew for each press, since a picture may have come a moment ago, and once for all nodes that are ordered at once. */
export function readCast(projectId: string): Promise<Cast> {
  // Two calls for one project while the first is pending get the same promise, and so the same
  // failure. The deletion can't come before the entry is set, since `finally` runs its callback
  // asynchronously.
  const reading = readings.get(projectId) ?? askForCast(projectId).finally(() => readings.delete(projectId));
  readings.set(projectId, reading);
  return reading;
}

async function askForCast(projectId: string): Promise<Cast> {
  const { activeProject, projectList } = useProjectStore.getState();
  // The open project comes first, so it wins over an entry of the list with the same id.
  const project = [activeProject, ...projectList].find((one) => one?.id === projectId);
  if (!project || !isSeriesWorkspace(project)) return { characters: [], locations: [] };
  const [people, places] = await Promise.all([
    appBridge.series.listCharacters({ projectId }),
    appBridge.series.listLocations({ projectId }),
  ]);
  const fallback = t('common.loadFailed');
  return { ...dataOf(people, fallback), ...dataOf(places, fallback) };
}

type OrderAnswer = { success: true; taskId?: string } | { success: false; error: string };

/** Sends an order; its kind says where to. */
export function sendNodeOrder({ channel, request }: NodeOrder): Promise<OrderAnswer> {
  // The cast is needed because destructuring loses the tie between a channel and its request,
  // which leaves TypeScript with a union of functions.
  return (SEND[channel] as (request: unknown) => Promise<OrderAnswer>)(request);
}

/**
 * The mapped type demands an entry for each channel, so a new channel without one does not
 * compile.
 */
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
