import { useState } from 'react';
import type { SfxCatalogEntry } from '../../../common/sounds';
import type { SfxRowStatus } from './SfxRow';

/** Takes sounds of a list for a node, and knows how each of them fared. */
export function useAdopting(onAdopt: (entryId: string) => Promise<void>) {
  const [statuses, setStatuses] = useState<Readonly<Record<string, SfxRowStatus>>>({});
  return {
    statusOf: ({ id }: SfxCatalogEntry): SfxRowStatus => statuses[id] ?? 'idle',
    async adopt({ id }: SfxCatalogEntry): Promise<void> {
      const tell = (status: SfxRowStatus) => setStatuses((others) => ({ ...others, [id]: status }));
      tell('importing');
      // The reason stands in the node.
      await onAdopt(id).then(
        () => tell('done'),
        () => tell('error'),
      );
    },
  };
}
