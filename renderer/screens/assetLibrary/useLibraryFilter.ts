import { useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { type AssetLibraryFilter, normalizeAssetFilter } from '../../stores';

/**
 * The chosen kind of assets. On the project's own page it stands in the address, so that others can lead there; an
 * episode keeps it for itself.
 */
export function useLibraryFilter(
  isWithinEpisode: boolean,
  offersAnchors: boolean,
  initialFilter: AssetLibraryFilter | undefined,
): [AssetLibraryFilter, (filter: AssetLibraryFilter) => void] {
  const [search, setSearch] = useSearchParams();
  const [own, setOwn] = useState(initialFilter);
  useEffect(() => setOwn(initialFilter), [initialFilter]);
  const asked = isWithinEpisode ? own : search.get('filter');
  const filter = normalizeAssetFilter(asked, offersAnchors);

  function choose(next: AssetLibraryFilter) {
    if (isWithinEpisode) return setOwn(next);
    const changed = new URLSearchParams(search);
    if (next === 'all') changed.delete('filter');
    else changed.set('filter', next);
    setSearch(changed, { replace: true });
  }
  return [filter, choose];
}
