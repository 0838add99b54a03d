/*
 * Reads the announcements and banners of the home page with the anonymous client, in the order the
 * backend sets. Announcements are narrowed by time in the query and by program version afterwards.
 * A failed query is logged and gives an empty list, so callers need not handle it as an error.
 */
import { type Announcement, getHomeLinkTarget, type HomeBanner } from '../../common/home';
import { getAnonSupabaseClient } from '../account';
import { compareVersions, parseVersion } from '../updates';

/** What to announce now to this version of the program. Without the backend there is nothing. */
export async function readActiveAnnouncements(appVersion: string): Promise<Announcement[]> {
  // One moment serves both bounds: an announcement starts at its publish_at and is already gone at
  // its expires_at. A null leaves that side open.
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
  if (error) console.warn('[AnnouncementService] Supabase query failed:', error.message);
  return (data ?? []).filter((announcement) => isForVersion(announcement, appVersion));
}

function isForVersion({ min_app_version: wanted }: Announcement, appVersion: string): boolean {
  if (!wanted) return true;
  const [running, oldest] = [parseVersion(appVersion), parseVersion(wanted)];
  // The wanted version itself counts: 1.4.0 is shown to 1.4.0 and 1.5.0, not to 1.3.9. If either
  // cannot be parsed, the announcement stays hidden.
  if (running && oldest) return compareVersions(running, oldest) >= 0;
  console.warn('[AnnouncementService] Invalid min_app_version:', wanted);
  return false;
}

interface BannerRow {
  id: string;
  title: string;
  subtitle: string | null;
  image_url: string | null;
  poster_url: string | null;
  link_target: string | null;
  sort_order: number;
}

export async function readHomeBanners(): Promise<HomeBanner[]> {
  const { data, error } = await getAnonSupabaseClient().read<BannerRow>('home_banners', {
    select: 'id, title, subtitle, image_url, poster_url, link_target, sort_order',
    order: ['sort_order'],
  });
  if (error) console.warn('[HomeBannerService] Supabase query failed:', error.message);
  return (data ?? []).map((row) => ({
    id: row.id,
    title: row.title,
    subtitle: row.subtitle,
    imageUrl: row.image_url,
    posterUrl: row.poster_url,
    linkTarget: getHomeLinkTarget(row.link_target)?.id ?? null,
    sortOrder: row.sort_order,
  }));
}
