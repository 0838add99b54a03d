import { type AppSettings, musicModelOf, pickModelForSetting } from '../../../common/settings';
import { modelService } from './ModelService';
import { forOwnGateway } from './modelsOfGateways';

export type MissingKind = 'speech' | 'music' | 'sfx';

/** The kinds of sound for which an order would find no model while the user's own gateway is in use. */
export function findMissingKinds({ newApi }: Pick<AppSettings, 'newApi'>): MissingKind[] {
  const settings = forOwnGateway(newApi);
  const modelOf = (key: 'ttsModel' | 'sfxModel') =>
    pickModelForSetting(key, settings, modelService.getCachedModels());
  const models = { speech: modelOf('ttsModel'), music: musicModelOf(newApi), sfx: modelOf('sfxModel') };
  return (Object.keys(models) as MissingKind[]).filter((kind) => !models[kind].trim());
}
