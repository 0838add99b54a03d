import { HostedClient, rowsOf } from '../remote';

export const MEDIA_PROVIDER_LABELS = { pexels: 'Pexels', giphy: 'Giphy' };
export type MediaProvider = keyof typeof MEDIA_PROVIDER_LABELS;

/** The stock services are paid by the maker of the program: this picks one of the keys that the backend lends out. */
export class MediaApiKeyPool {
  /** Kept for the life of the process, so that one run of the program counts as one user of a service. */
  private readonly chosen = new Map<MediaProvider, string>();

  async getKey(provider: MediaProvider): Promise<string> {
    const known = this.chosen.get(provider);
    if (known) return known;
    const label = MEDIA_PROVIDER_LABELS[provider];
    const answer = await new HostedClient().read<{ api_key: string | null }>('media_api_keys', {
      select: 'api_key',
      where: [
        ['provider', 'eq', provider],
        ['enabled', 'eq', true],
      ],
    });
    const keys = rowsOf(answer, `Failed to fetch ${label} API key`).flatMap((row) => row.api_key || []);
    const key = keys[Math.floor(Math.random() * keys.length)];
    if (!key) throw new Error(`No ${label} API key available in the pool`);
    this.chosen.set(provider, key);
    return key;
  }
}

export const mediaApiKeyPool = new MediaApiKeyPool();
