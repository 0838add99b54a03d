import { MAX_DIALOGUE_SPEAKERS } from '../../../common/generation';
import { textOf } from '../../../common/json';
import { MULTI_DIALOGUE_MODEL_ID } from '../../../common/settings';
import { gatewayTaskHandler } from '../gateway/gatewayTaskHandler';
import { uploadRecordings } from './uploadRecordings';

/** The inputs of the speech workflow that the gateway runs: its script, and the recording of each speaker in turn. */
const SCRIPT_INPUT = '60';
const SPEAKER_INPUTS = ['63', '62', '72', '75', '78', '79', '80', '81'];

/** Has a script spoken by up to eight speakers, each in the voice of a recording. */
export const generateMultiDialogueHandler = gatewayTaskHandler({
  type: 'generate-multi-dialogue',
  name: 'Multi-dialogue',
  medium: 'audio',
  extensionOf: () => 'wav',
  async prepare(args) {
    const prompt = textOf(args.prompt)?.trim();
    if (!prompt) throw new Error('prompt is required');
    return { ...args, prompt, audioPaths: await uploadRecordings(readRecordings(args.audioPaths), args) };
  },
  order: async ({ model, prompt, audioPaths }) => ({
    model: textOf(model)?.trim() || MULTI_DIALOGUE_MODEL_ID,
    body: {
      prompt,
      nodeInfoList: [
        { nodeId: SCRIPT_INPUT, fieldName: 'text', fieldValue: prompt },
        ...readRecordings(audioPaths).map((recording, index) => ({
          nodeId: SPEAKER_INPUTS[index],
          fieldName: 'audio',
          fieldValue: recording,
        })),
      ],
      instanceType: 'default',
      usePersonalQueue: false,
    },
  }),
});

/** One for each speaker, in their order. */
export function readRecordings(audioPaths: unknown): string[] {
  const recordings = Array.isArray(audioPaths) ? audioPaths.map(String) : [];
  if (recordings.length < 1 || recordings.length > MAX_DIALOGUE_SPEAKERS) {
    throw new Error(`audioPaths must have 1..${MAX_DIALOGUE_SPEAKERS} entries`);
  }
  return recordings;
}
