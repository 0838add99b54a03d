/*
 * Fetches the enabled announcements whose time has come and has not run out, then drops those that
 * ask for a newer program. The backend filters by date and sorts; the version is compared here.
 */
import type { Announcement } from '../../common/home';
import { compareVersions, parseVersion } from '../../common/updates';
import { app } from '../../platform/desktop';
import { getAnonSupabaseClient } from '../account';
import { hasHostedService } from '../service-config';

export class AnnouncementService {
  /**
   * A function, so the version is asked for at each comparison and another can be put in its
   * place.
   */
  constructor(private readonly appVersion = () => app.version) {}

  /** What to announce now to this version of the program. Without the backend there is nothing. */
  async getActive(): Promise<Announcement[]> {
    if (!hasHostedService()) return [];
    const now = new Date().toISOString();
    const { data, error } = await getAnonSupabaseClient().read<Announcement>('announcements', {
      where: [['enabled', 'eq', true]],
      anyOf: [
        [
          ['publish_at', 'is', null],
          ['publish_at', 'lte', now],
        ],
        [
          ['expires_at', 'is', null],
          ['expires_at', 'gt', now],
        ],
      ],
      order: ['sort_order'],
    });
    // A failed query is only logged and ends as an empty list.
    if (error) console.warn('[AnnouncementService] Supabase query failed:', error.message);
    return (data ?? []).filter((announcement) => this.isForThisVersion(announcement));
  }

  private isForThisVersion({ min_app_version: wanted }: Announcement): boolean {
    if (!wanted) return true;
    const [running, oldest] = [parseVersion(this.appVersion()), parseVersion(wanted)];
    // With 1.4.0 wanted, 1.4.0 and 1.5.0 are shown it and 1.3.9 is not. A version that cannot be
    // parsed hides the announcement.
    if (running && oldest) return compareVersions(running, oldest) >= 0;
    console.warn('[AnnouncementService] Invalid min_app_version:', wanted);
    return false;
  }
}
