import { create } from 'zustand';

interface WebMediaHosts {
  /** From these, media that texts and canvases name load by themselves. */
  hosts: readonly string[];
  /** Loads these media, and others of their hosts from now on. */
  allow: (addresses: string[]) => Promise<void>;
}

/** Filled by whoever starts the window; until then nothing of the web loads. */
export const useWebMediaHosts = create<WebMediaHosts>(() => ({ hosts: [], allow: async () => {} }));
