import { HostedClient } from '../remote';

const LABELS = { pexels: 'Pexels', giphy: 'Giphy' };
export type MediaProvider = keyof typeof LABELS;

/** Kept for the life of the process, so that one run of the program counts as one user of a service. */
const chosen = new Map<MediaProvider, string>();

/** The stock services are paid by the maker of the program: this picks one of the keys that the backend lends out. */
export async function chooseMediaKey(provider: MediaProvider): Promise<string> {
  const known = chosen.get(provider);
  if (known) return known;
  const { data, error } = await new HostedClient().read<{ api_key: string | null }>('media_api_keys', {
    select: 'api_key',
    where: [
      ['provider', 'eq', provider],
      ['enabled', 'eq', true],
    ],
  });
  if (error) throw new Error(`Failed to fetch ${LABELS[provider]} API key: ${error.message}`);
  const keys = (data ?? []).flatMap((row) => row.api_key || []);
  const key = keys[Math.floor(Math.random() * keys.length)];
  if (!key) throw new Error(`No ${LABELS[provider]} API key available in the pool`);
  chosen.set(provider, key);
  return key;
}
