/*
 * Carries the updater's news on a single channel, where `event` decides which fields `payload`
 * has.
 */
import type { ReleaseInfo } from '../../common/updates';

export type UpdaterEvent =
  | { event: 'update-available' | 'update-downloaded' | 'install-ready'; payload: ReleaseInfo }
  | { event: 'progress'; payload: { percent: number; transferred: number; total: number } }
  | { event: 'error'; payload: { message: string } };

export interface UpdaterEvents {
  'updater:event': UpdaterEvent;
}
