import type { Plugin } from 'esbuild';

/**
 * Packages of a hundred files and more, which the main process needs at every start: reading them one by one takes
 * longer than all else they do. Those with parts that are no scripts must stay where they are.
 */
const SCATTERED = ['acorn', 'ajv', 'parse5', 'tar', 'turndown', 'undici', 'zod'];

/** Puts these packages, and what they need themselves, into the bundle. All others are loaded from their folders. */
export const bundleScatteredPackages: Plugin = {
  name: 'bundle-scattered-packages',
  setup({ onResolve }) {
    onResolve({ filter: /^[^./]/ }, ({ path, importer, kind }) => {
      if (kind === 'entry-point') return undefined;
      const [scope = '', name = ''] = path.split('/');
      const wanted = path.startsWith('@') ? `${scope}/${name}` : scope;
      const isTaken = importer.includes('node_modules') || SCATTERED.includes(wanted);
      return isTaken && !path.startsWith('node:') ? undefined : { path, external: true };
    });
  },
};
