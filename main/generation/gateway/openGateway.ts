import { gatewayRoot } from '../../remote';
import { getSettings, resolveLocalNewApiKey, resolveNewApiCredentials } from '../../settings';
import { LostAnswer } from '../../tasks';

export interface Gateway {
  baseUrl: string;
  apiKey: string;
  /** The base address without its "/v1". */
  root: string;
  /** The key for requests: it goes to the gateway's own origin only. */
  auth: { value: string; origin: string };
}

/** Where media are ordered now: the account's gateway, else the one of the settings. Asked for anew with each request. */
export async function openGateway(): Promise<Gateway> {
  const [credentials, settings] = await Promise.all([resolveNewApiCredentials(), getSettings()]);
  const apiKey = credentials.apiKey || (await resolveLocalNewApiKey(settings));
  if (!apiKey) throw new LostAnswer('No API key configured. Please log in or configure New API settings.');
  const baseUrl = credentials.baseUrl || settings.newApi.baseUrl || '';
  const root = gatewayRoot(baseUrl);
  if (!root) throw new LostAnswer('Please configure NewApi Base URL in settings');
  return { baseUrl, apiKey, root, auth: { value: `Bearer ${apiKey}`, origin: root } };
}
