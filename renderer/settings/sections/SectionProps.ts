import type { AppSettings } from '../../../common/settings';

/** What each section gets: the panel's working copy, and the way to change it. */
export interface SectionProps {
  localSettings: AppSettings;
  setLocalSettings: (change: (settings: AppSettings) => AppSettings) => void;
}
