import { isSpecialist, type ModelSettingKey, saysModelIsUnknown } from '../../../common/settings';
import { gatewayRoot, NewApiService } from '../../remote';
import { modelService } from './ModelService';
import { getModelSettings } from './modelsOfGateways';

interface OrderedModel {
  /** The setting that names the model for this kind of work; none where only one model can do it. */
  key: ModelSettingKey | undefined;
  model: string;
  gateway: { baseUrl: string; apiKey: string };
}

/** By gateway and name, until the program ends. */
const unknown = new Set<string>();
const nameOf = ({ model, gateway }: OrderedModel) => JSON.stringify([gatewayRoot(gateway.baseUrl), model]);

/**
 * For a request that a gateway has refused: the model of the settings, where it does not know the one that was asked for. ""
 * where the settings have no other; nothing where it was refused for another reason. `words` are all that it says,
 * with its code for the fault.
 */
export async function findOtherModel(ordered: OrderedModel, words: string): Promise<string | undefined> {
  const says = saysModelIsUnknown(words);
  if (!says || (says === 'perhaps' && !(await isMissing(ordered)))) return undefined;
  unknown.add(nameOf(ordered));
  return modelOfSettings(ordered);
}

/** The same for a request that is still to be sent, by what was refused before. */
export async function replaceUnknownModel(ordered: OrderedModel): Promise<string | undefined> {
  return unknown.has(nameOf(ordered)) ? modelOfSettings(ordered) : undefined;
}

async function modelOfSettings({ key, model }: OrderedModel): Promise<string> {
  if (!key || isSpecialist(model)) return '';
  const other = await modelService.resolveModelSetting(key, await getModelSettings());
  return other === model ? '' : other;
}

/** A channel may only be down for a while: then the list still has the name. */
async function isMissing({ model, gateway }: OrderedModel): Promise<boolean> {
  const listed = await new NewApiService(gateway.baseUrl, gateway.apiKey).listModels().catch(() => []);
  return listed.length > 0 && listed.every(({ id }) => id !== model);
}
