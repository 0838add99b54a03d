/*
 * Shows the asset browser in a dialog and hands the choice to the caller. With a single choice,
 * pressing a card answers at once; with several, presses only mark cards, and the button in the
 * footer answers. Looking at an asset through the corner button is a separate path, which opens a
 * second dialog and leaves the marks alone.
 */
import { Eye } from 'lucide-react';
import { useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import { type AssetPickerFilter, useProjectStore } from '../../stores';
import { Button, Dialog, IconButton } from '../../widgets';
import { AssetDialog } from '../previews/AssetDialog';
import { AssetBrowser } from './AssetBrowser';
import { useAssetBrowser } from './useAssetBrowser';

/**
 * `multiSelect` decides which callback has to be given, and testing it is what lets the code below
 * call the right one.
 */
type AssetPickerModalProps = {
  onClose: () => void;
  defaultFilter?: AssetPickerFilter;
  /** The kinds that suit the caller; none means all. */
  allowedFilters?: AssetPickerFilter[];
} & (
  | { onSelect: (asset: ProjectAsset) => void; multiSelect?: false }
  | { onSelectMultiple: (assets: ProjectAsset[]) => void; multiSelect: true }
);

/** Lets the user pick from what the open project holds. The caller closes it after a choice. */
export function AssetPickerModal(props: AssetPickerModalProps) {
  const project = useProjectStore((state) => state.activeProject);
  // `Picker` is mounted only while a project is open, so its hooks can count on having one.
  return project && <Picker project={project} {...props} />;
}

function Picker({ project, ...props }: AssetPickerModalProps & { project: ProjectRecord }) {
  const { t } = useTranslation();
  const browser = useAssetBrowser({ project, ...props });
  // Marks are kept by path, apart from the browser's state, so changing the tab or the search does
  // not clear them.
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const [viewed, setViewed] = useState<ProjectAsset>();

  function choose(asset: ProjectAsset) {
    if (!props.multiSelect) return props.onSelect(asset);
    // A copy is needed: React compares by identity and would not draw again for the same set.
    const next = new Set(selected);
    // `delete` tells whether the path was there, so a second press on a card takes its mark away.
    if (!next.delete(asset.path)) next.add(asset.path);
    setSelected(next);
  }
  function confirm() {
    const picked = browser.assets.filter(({ path }) => selected.has(path));
    // The test of `multiSelect` also narrows the type, and an empty choice is not handed on.
    if (props.multiSelect && picked.length > 0) props.onSelectMultiple(picked);
  }

  return (
    <Dialog
      title={t('assets.title')}
      width={860}
      onClose={props.onClose}
      footer={
        props.multiSelect && (
          <>
            <Button onClick={props.onClose}>{t('common.cancel')}</Button>
            <Button tone="primary" disabled={selected.size === 0} onClick={confirm}>
              {t('common.confirm')} ({selected.size})
            </Button>
          </>
        )
      }
    >
      <div className="asset-picker">
        <AssetBrowser
          browser={browser}
          selected={props.multiSelect ? selected : undefined}
          onChoose={choose}
          renderCorner={(asset) =>
            (asset.type === 'image' || asset.type === 'audio') && (
              <IconButton
                label={t(asset.type === 'image' ? 'assets.viewOriginal' : 'assets.previewAudio')}
                onClick={() => setViewed(asset)}
              >
                <Eye size={16} />
              </IconButton>
            )
          }
        />
      </div>
      <p className="asset-picker__hint">
        {t('assets.addElsewhere', { library: t('sidebar.assets'), button: t('assets.addFiles') })}
      </p>
      {viewed && <AssetDialog projectId={project.id} asset={viewed} onClose={() => setViewed(undefined)} />}
    </Dialog>
  );
}
