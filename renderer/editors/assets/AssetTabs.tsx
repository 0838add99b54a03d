/*
 * Turns a list of kinds into tabs, each with a translated name and a sign that is hidden from
 * screen readers, as it adds nothing to the name.
 */
import { AudioWaveform } from 'lucide-react';
import { useTranslation } from '../../language';
import { Tabs } from '../../widgets';
import './AssetTabs.css';

interface AssetTabsProps<Filter extends string> {
  label: string;
  value: Filter;
  onChange: (value: Filter) => void;
  /**
   * Where `glyph` is undefined, the tab gets the waveform icon instead.
   */
  tabs: readonly { value: Filter; labelKey: string; glyph: string | undefined }[];
}

/** The kinds of assets, each with its sign. */
export function AssetTabs<Filter extends string>({ label, value, onChange, tabs }: AssetTabsProps<Filter>) {
  const { t } = useTranslation();
  return (
    <Tabs
      label={label}
      value={value}
      onChange={onChange}
      tabs={tabs.map((tab) => ({
        value: tab.value,
        label: (
          <>
            <span aria-hidden className="asset-tabs__sign">
              {tab.glyph ?? <AudioWaveform size={14} />}
            </span>
            {t(tab.labelKey)}
          </>
        ),
      }))}
    />
  );
}
