/*
 * Reads a picture of the project, sends it to a model that can see, and returns the analysis and
 * the prompt. The model and the picture are settled before the order, so a missing setting or file
 * fails without a request to the gateway.
 */
import { textOf } from '../../../common/json';
import { assetUrlToProjectFilePath, locateOrderedMedium } from '../../projects';
import { NewApiService } from '../../remote';
import type { RunTaskHandler } from '../../tasks';
import { noteStandIn, requireGatewayOf } from '../gateway/gatewayOfOrder';
import { withGateway } from '../gateway/openGateway';
import { notesOf } from '../gateway/orderNotes';
import { readImageAsCompressedDataUrl } from '../images/compressImage';
import { findModelFor } from '../modelFor';

/** Has a model describe a picture of the project, and write the prompt that would make it. */
export const generateReversePromptHandler: RunTaskHandler = {
  type: 'generate-reverse-prompt',
  async run(args, _destDir, context) {
    const imageUrl = textOf(args.imageUrl)?.trim();
    if (!imageUrl) throw new Error('Missing image URL');
    // The model asked for is tried as a vision model only; the chat model comes from the settings,
    // as `undefined` is passed for it.
    const model =
      (await findModelFor('visionModel', args.model)) || (await findModelFor('chatModel', undefined));
    if (!model) {
      throw new Error('Please configure a vision or chat model in Settings for image understanding');
    }
    // It has no use for any other address.
    assetUrlToProjectFilePath(imageUrl);
    const picture = await readImageAsCompressedDataUrl(await locateOrderedMedium(imageUrl, args));
    const { analysis, prompt, ...answer } = await context.order(() =>
      withGateway(async (gateway) => {
        // Checked before the picture is sent, so a gateway that does not suit the task's model
        // gets no request.
        requireGatewayOf(args.modelOf, gateway);
        const service = new NewApiService(gateway.baseUrl, gateway.apiKey);
        return { ...(await service.vision(picture, model, context.signal)), ...noteStandIn(gateway) };
      }),
    );
    // The prompt is repeated as `text`, the field in which written texts arrive as well. No file
    // is made, so there are no paths.
    return { result: { analysis, prompt, text: prompt, ...notesOf(answer) }, paths: [] };
  },
};
