/*
 * Shows the asset browser as a page, where choosing a card opens it in a dialog instead of handing
 * it to a caller.
 */
import { useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import { type AssetPickerFilter, useProjectStore } from '../../stores';
import { AssetDialog } from '../previews/AssetDialog';
import { AssetBrowser } from './AssetBrowser';
import { useAssetBrowser } from './useAssetBrowser';

interface AssetsPageProps {
  /** Shows what lies in this episode, and nothing else. */
  episodeId?: string;
  initialFilter?: AssetPickerFilter;
}

/** Everything the open project holds, to look at. */
export function AssetsPage(props: AssetsPageProps) {
  const project = useProjectStore((state) => state.activeProject);
  // The key mounts everything anew for another project or episode, `p1ep-001` after `p1ep-002` for
  // example. Without it the tab, the search and an opened asset would stay, since state takes its
  // initial value only at mounting.
  return project && <Assets key={project.id + props.episodeId} project={project} {...props} />;
}

function Assets({ project, episodeId, initialFilter }: AssetsPageProps & { project: ProjectRecord }) {
  const browser = useAssetBrowser({ project, withinEpisodeId: episodeId, defaultFilter: initialFilter });
  const [viewed, setViewed] = useState<ProjectAsset>();
  return (
    <>
      <AssetBrowser browser={browser} onChoose={setViewed} />
      {viewed && <AssetDialog projectId={project.id} asset={viewed} onClose={() => setViewed(undefined)} />}
    </>
  );
}
