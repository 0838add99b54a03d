import { textOf } from '../../../common/json';
import { NewApiService } from '../../remote';
import type { RunTaskHandler } from '../../tasks';
import { orderAtGateway } from '../gateway/gatewayOfOrder';
import { measureSound } from '../measureSound';
import { modelFor } from '../modelFor';
import { orderFile } from '../orderFile';
import { placeResult } from '../placeResult';

export const DEFAULT_SPEECH_FORMAT = 'wav';

/** Has a text spoken in a voice of the gateway. */
export const generateAudioHandler: RunTaskHandler = {
  type: 'generate-audio',
  async run(args, destDir, context) {
    const { signal } = context;
    const format = textOf(args.responseFormat) ?? DEFAULT_SPEECH_FORMAT;
    const { file, address } = await placeResult(args, { mediaDir: 'audio', extension: format, destDir });
    await orderFile(context, {
      kind: 'Speech',
      file,
      medium: 'audio',
      async send() {
        const speech = {
          text: textOf(args.prompt) ?? '',
          voice: textOf(args.voice) ?? '',
          model: await modelFor('ttsModel', args.model),
          format,
          signal,
        };
        return orderAtGateway(
          ({ baseUrl, apiKey }) => new NewApiService(baseUrl, apiKey).orderSpeech(speech),
          args.modelOf,
        );
      },
    });
    return { result: { duration: await measureSound(file), audioUrl: address }, paths: [address] };
  },
};
