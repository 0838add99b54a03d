import { useState } from 'react';
import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { AssetPickerModal } from '../../editors';
import { useProjectStore } from '../../stores';

/**
 * The choice of a file of the open project; draw `assetPicker` somewhere. It closes with the choice. The choice belongs
 * to whoever opened it: `onPick` is the one of that moment.
 */
export function useAssetPicker(
  kind: 'image' | 'video' | 'audio',
  onPick: (url: string, asset: ProjectAsset) => void,
) {
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return {
    openAssetPicker: () => setOpen(projectId !== undefined),
    assetPicker: isOpen && projectId && (
      <AssetPickerModal
        defaultFilter={kind}
        allowedFilters={[kind]}
        onClose={close}
        onSelect={(asset) => {
          if (asset.type !== kind) return;
          close();
          onPick(toProjectAssetUrl(projectId, asset), asset);
        }}
      />
    ),
  };
}
