/*
 * Defines the gateway task that speaks a text in the voice of one recording. Its prepare step
 * swaps the recording for an address the gateway can read, and order then sends that address with
 * the prompt.
 */
import { textOf } from '../../../common/json';
import { gatewayTaskHandler } from '../gateway/gatewayTaskHandler';
import { modelFor } from '../modelFor';
import { uploadRecordings } from './uploadRecordings';

/** Has a text spoken in the voice of a recording. */
export const generateVoiceCloneHandler = gatewayTaskHandler({
  type: 'generate-voice-clone',
  name: 'Voice clone',
  medium: 'audio',
  modelKey: 'voiceCloneModel',
  extensionOf: () => 'mp3',
  async prepare(args) {
    const recording = textOf(args.audioPath)?.trim();
    if (!recording) throw new Error('Reference audio path is required for voice clone');
    // One recording goes in, so the list that comes back has one address.
    const [audioPath] = await uploadRecordings([recording], args);
    return { ...args, audioPath };
  },
  order: async ({ model, prompt, audioPath }) => ({
    model: await modelFor('voiceCloneModel', model),
    body: { prompt, audioUrl: audioPath },
  }),
});
