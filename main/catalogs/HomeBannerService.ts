/*
 * Reads the home banners in their sort order and turns each row into the form the home page uses.
 * A failed query is logged and gives an empty list, so the caller gets no error from it.
 */
import { getHomeLinkTarget, type HomeBanner } from '../../common/home';
import { getAnonSupabaseClient } from '../account';
import { hasHostedService } from '../service-config';

interface BannerRow {
  id: string;
  title: string;
  subtitle: string | null;
  image_url: string | null;
  poster_url: string | null;
  link_target: string | null;
  sort_order: number;
}

export class HomeBannerService {
  /** In their order. Without the backend there are none. */
  async getActive(): Promise<HomeBanner[]> {
    if (!hasHostedService()) return [];
    const { data, error } = await getAnonSupabaseClient().read<BannerRow>('home_banners', {
      select: 'id, title, subtitle, image_url, poster_url, link_target, sort_order',
      order: ['sort_order'],
    });
    if (error) console.warn('[HomeBannerService] Supabase query failed:', error.message);
    return (data ?? []).map(mapHomeBannerRow);
  }
}

/**
 * The stored link target is looked up and only the id of the match is kept; one that
 * `getHomeLinkTarget` does not find becomes null.
 */
export function mapHomeBannerRow(row: BannerRow): HomeBanner {
  return {
    id: row.id,
    title: row.title,
    subtitle: row.subtitle,
    imageUrl: row.image_url,
    posterUrl: row.poster_url,
    linkTarget: getHomeLinkTarget(row.link_target)?.id ?? null,
    sortOrder: row.sort_order,
  };
}
