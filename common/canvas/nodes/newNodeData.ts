/*
 * Works out what a freshly made canvas node holds and how wide it is drawn. Kind by kind, the data
 * is merged from fixed defaults, from what the parent node offers (the text or picture of a scene,
 * a finished picture, spoken sound) and from the fields the caller already knows. The aspect ratio
 * of the project, the chosen models and the translated titles come in through the surroundings.
 * The style is worked out from the data, as the width of a storyboard hangs on its columns.
 */
import { createDirectorNodeData } from '../../generation/director/directorNode';
import { createQuorvelStudioData } from '../../generation/studio/studioNode';
import { textOf } from '../../json';
import { DEFAULT_TTS_VOICES } from '../../settings/defaults';
import {
  AI_MUSIC_MODEL_ID,
  type ModelType,
  MULTI_DIALOGUE_MODEL_ID,
  SEEDVR2_MODEL_ID,
} from '../../settings/models';
import type { UiLanguage } from '../../text';
import { type AspectRatio, resolveVideoSize } from '../../visualSpec';
import type { CanvasNode, NodeStyle } from '../CanvasDocument';
import type { CanvasNodeData } from './data';
import { filmPictureOf, pictureOf } from './inputs';
import type { CanvasNodeType } from './kinds';
import { splitSceneContent } from './readNodes';
import { storyboardNodeMinWidth } from './storyboardColumns';

/** What a canvas must know of its surroundings to make nodes and orders. */
export interface CanvasSurroundings {
  /** Of the project. */
  aspectRatio: AspectRatio;
  /** The model chosen in the settings, else the first one offered; "" without either. */
  modelFor(type: ModelType): string;
  /** The text of a key in the language of the user. */
  translate(key: string): string;
  language(): UiLanguage;
}

/**
 * What a new node holds. `given` are the fields that the caller knows, such as its label; the node it hangs under
 * gives texts, pictures and sounds.
 */
export function newNodeData(
  kind: CanvasNodeType,
  given: Record<string, unknown>,
  parent: CanvasNode | undefined,
  surroundings: CanvasSurroundings,
): Record<string, unknown> {
  const { aspectRatio, modelFor, translate } = surroundings;
  // For "9:16" this gives 720, 1280 and "720x1280". Pictures store the joined text, films and
  // talking films the two numbers.
  const { width, height, size } = resolveVideoSize('720p', aspectRatio);
  const label = textOf(given.label) ?? '';
  // Only a scene lends its words, so under any other parent the prompt starts empty. "Look
  // ![](a.png) here" is split into the text "Look  here" and the picture "a.png".
  const scene = parent?.type === 'canvasScene' ? splitSceneContent(parent.data.content) : undefined;
  const prompt = scene?.text ?? '';
  const titled = (key: string) => label || translate(`canvas.${key}.title`);
  const status = 'idle' as const;

  // Where `given` is spread after the defaults, its fields win, even one that is present but
  // undefined. There is no default branch: with strict null checks, a kind added to CanvasNodeType
  // but not handled here fails to compile.
  switch (kind) {
    case 'canvasScene':
      return { label, content: '', ...given };
    case 'aiImage': {
      // A caller that brings its own prompt gets no picture from the parent. Otherwise the picture
      // inside the text of a scene goes before whatever else the parent shows; `||` lets an empty
      // URL fall through too.
      const picture = textOf(given.prompt) ? undefined : scene?.imageUrl || sourcePictureOf(parent);
      return {
        label,
        sourceImageUrls: picture ? [picture] : [],
        prompt,
        model: modelFor('image'),
        size,
        quality: 'medium',
        resultImageUrl: '',
        status,
        ...given,
      };
    }
    case 'aiText':
      return { label, prompt, skillId: '', model: modelFor('chat'), resultText: '', status, ...given };
    case 'aiAudio':
      return {
        label,
        prompt,
        model: modelFor('tts'),
        voice: DEFAULT_TTS_VOICES[0]?.id,
        speed: 1,
        responseFormat: 'wav',
        resultAudioPath: '',
        resultDuration: 0,
        status,
        ...given,
      };
    case 'aiSfx':
      return { label, prompt, model: modelFor('sfx'), duration: 10, resultAudioPath: '', status, ...given };
    case 'aiVoiceClone':
      return {
        label,
        prompt: '',
        model: modelFor('voice-clone'),
        sourceAudioPath: '',
        audioSource: 'connected',
        resultAudioPath: '',
        status,
        ...given,
      };
    case 'aiMultiDialogue':
      return {
        label,
        model: MULTI_DIALOGUE_MODEL_ID,
        scriptText: '',
        cast: [],
        resultAudioPath: '',
        status,
        ...given,
      };
    case 'aiMusic':
      return {
        label,
        model: AI_MUSIC_MODEL_ID,
        duration: 30,
        bpm: 110,
        timesignature: '4',
        language: surroundings.language(),
        caption: '',
        lyrics: '',
        tags: [],
        resultAudioPath: '',
        resultDuration: 0,
        status,
        ...given,
      };
    case 'aiVideo': {
      // Unlike for aiImage, a given prompt does not keep the picture of the parent away.
      const picture = parent && filmPictureOf(parent);
      return {
        label,
        sourceImageUrls: picture ? [picture] : [],
        prompt,
        model: modelFor('video'),
        duration: 5,
        width,
        height,
        resultVideoUrl: '',
        status,
        ...given,
      };
    }
    // The label stands behind `given` here, so that an empty label from the caller cannot wipe out
    // the translated title.
    case 'aiVideoUpscale':
      return {
        model: SEEDVR2_MODEL_ID,
        sourceVideoUrl: null,
        sourceVideoPath: null,
        sourceDurationSec: null,
        durationError: null,
        resultVideoUrl: '',
        status,
        errorMessage: null,
        ...given,
        label: titled('aiVideoUpscale'),
      };
    case 'ltxDirector':
      return { ...createDirectorNodeData({ label: titled('ltxDirector'), aspectRatio, prompt }) };
    case 'quorvelStudio':
      return { ...createQuorvelStudioData({ label: titled('quorvelStudio'), aspectRatio, prompt }) };
    // Only the result of an aiAudio parent is taken as sound at this point. Both sources start as
    // "connected", the setting under which syncNodeInputs fills them from links.
    case 'digitalHuman':
      return {
        label,
        sourceImageUrl: (parent && pictureOf(parent)) ?? '',
        sourceAudioPath: parent?.type === 'aiAudio' ? (textOf(parent.data.resultAudioPath) ?? '') : '',
        imageSource: 'connected',
        audioSource: 'connected',
        width,
        height,
        duration: 30,
        model: '',
        resultVideoUrl: '',
        status,
        ...given,
      };
    case 'storyboard':
      return { label, shots: [], customColumns: [], ...given };
    case 'imageReversePrompt':
      return {
        label: titled('imageReversePrompt'),
        sourceImageUrl: null,
        sourceImagePath: null,
        generatedPrompt: null,
        analysis: null,
        status,
        parentNodeId: parent?.id ?? null,
        errorMessage: null,
        ...given,
      };
    case 'image':
    case 'video':
    case 'audio':
    case 'nodeGroup':
      return { label, ...given };
  }
}

/**
 * An imageReversePrompt node produces words, so what it can hand on is the picture it was made
 * from.
 */
function sourcePictureOf(parent: CanvasNode | undefined): string | undefined {
  if (parent?.type === 'imageReversePrompt') return textOf(parent.data.sourceImageUrl);
  return parent && pictureOf(parent);
}

export function newNodeStyle(kind: CanvasNodeType, data: Record<string, unknown>): NodeStyle {
  if (kind === 'storyboard') {
    const { customColumns, columnWidths } = data as CanvasNodeData['storyboard'];
    // The same calculation as in estimateNodeWidth, so a storyboard is as wide as layouts expect
    // before it is measured.
    return { width: storyboardNodeMinWidth(customColumns, columnWidths), height: 'auto' };
  }
  // "auto" leaves the height to the content; estimateNodeHeight reads it as no height and falls
  // back on the kind and data.
  return { width: { canvasScene: 280, digitalHuman: 200 }[kind as string] ?? 260, height: 'auto' };
}
