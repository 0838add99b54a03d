import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC_CHANNELS } from '../../bridge';
import { app } from '../../platform/desktop';
import { sendToAllWindows } from '../requests';
import { getMainWindow, onMainWindowChanged } from '../shell';
import { scheduledTaskService } from './ScheduledTaskService';

/** Shows that there are unread reports: on the icon of the main window, and in all windows. */
export class InspirationBadgeService {
  private count = 0;

  /** Follows the main window, which may be made anew. Answers the way to end that. */
  start(): () => void {
    this.refresh();
    return onMainWindowChanged(() => this.applyBadge());
  }

  /** Answers how many reports are unread. */
  refresh(): number {
    try {
      this.count = scheduledTaskService.getUnreadReportCount();
    } catch (error) {
      console.warn('[InspirationBadge] Unread reports not counted:', error);
      this.count = 0;
    }
    this.applyBadge();
    sendToAllWindows(IPC_CHANNELS.scheduledTasks.onUnreadChanged, { count: this.count });
    return this.count;
  }

  private applyBadge(): void {
    getMainWindow()?.setBadge(this.count > 0 ? readDot() : undefined);
  }
}

function readDot(): Buffer {
  return readFileSync(join(app.folder('resources'), 'assets/unread-dot.png'));
}

export const inspirationBadgeService = new InspirationBadgeService();
