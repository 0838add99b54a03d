/*
 * Tells the shared gateway handler what is particular to sound effects: the model setting and the
 * request body.
 */
import { gatewayTaskHandler, soundExtensionOf } from '../gateway/gatewayTaskHandler';
import { modelFor } from '../modelFor';

const DEFAULT_SECONDS = 10;

/** Has a sound effect made from its description. */
export const generateSfxHandler = gatewayTaskHandler({
  type: 'generate-sfx',
  name: 'Sound effect',
  medium: 'audio',
  modelKey: 'sfxModel',
  extensionOf: soundExtensionOf,
  // A duration of 0 counts as none and becomes 10 seconds.
  order: async ({ model, prompt, duration }) => ({
    model: await modelFor('sfxModel', model),
    body: { prompt, duration: duration || DEFAULT_SECONDS },
  }),
});
