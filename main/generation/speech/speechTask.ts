/*
 * Makes one speech file per task. The run settles where the file goes, has orderFile order and
 * fetch it, then measures what arrived. The gateway is chosen inside `send`, and with it the way
 * to order: an account's gateway takes the voice as it is, the user's own gets a voice translated
 * to its list.
 */
import { textOf } from '../../../common/json';
import { readOwnVoices, toOwnVoice } from '../../../common/settings';
import { VOICES_MISSING } from '../../../common/tasks';
import { GatewayError, isRefusedFor, type MadeFile, NewApiService, type SpeechOrder } from '../../remote';
import { getSettings } from '../../settings';
import type { RunTaskHandler } from '../../tasks';
import { orderAtGateway } from '../gateway/gatewayOfOrder';
import { orderFromKnownModel } from '../gateway/orderFromKnownModel';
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
    // Comes before the order, so an episode that cannot be found fails the task before the gateway
    // is asked.
    const { file, address } = await placeResult(args, { mediaDir: 'audio', extension: format, destDir });
    const notes = await orderFile(context, {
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
        return orderAtGateway((gateway) => {
          const service = new NewApiService(gateway.baseUrl, gateway.apiKey);
          // A gateway without an accountId is the user's own.
          const order = gateway.accountId ? orderSpeech : orderFromOwn;
          return orderFromKnownModel(
            { key: 'ttsModel', model: speech.model, gateway },
            (model) => order(service, { ...speech, model }),
            context,
          );
        }, args.modelOf);
      },
    });
    // The file can be measured only once orderFile is done.
    return { result: { duration: await measureSound(file), audioUrl: address, ...notes }, paths: [address] };
  },
};

const orderSpeech = (service: NewApiService, speech: SpeechOrder) => service.orderSpeech(speech);

/**
 * The user's own gateway has other voices than an account's, and perhaps than it had when the canvas was planned. The node
 * keeps the name.
 */
async function orderFromOwn(service: NewApiService, speech: SpeechOrder): Promise<MadeFile> {
  const own = readOwnVoices((await getSettings()).newApi);
  try {
    return await service.orderSpeech({ ...speech, voice: toOwnVoice(speech.voice, own) });
  } catch (error) {
    // With a list of own voices the refusal is passed on as it came. Without one, a 400, 404 or
    // 422 that speaks of a voice gets VOICES_MISSING in front of its message, and keeps its
    // status; a 500 is passed on unchanged.
    if (own.length > 0 || !isRefusedFor(error, /voice|speaker|音色|发音人/i, [400, 404, 422])) throw error;
    throw new GatewayError(`${VOICES_MISSING}: ${error.message}`, error.status, error.named);
  }
}
