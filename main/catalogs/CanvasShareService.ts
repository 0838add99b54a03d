import type { CanvasTemplateSummary } from '../../common/canvas';
import { OssService, supabaseAuthService } from '../account';
import type { TableQuery } from '../remote';

interface ShareRow {
  id: string;
  title: string;
  category_id: number;
  cover_oss_key: string;
  cover_media_type: 'image' | 'video';
  node_count: number;
  is_featured: boolean | null;
  is_official: boolean | null;
  review_status: CanvasTemplateSummary['reviewStatus'];
  reject_reason: string | null;
  submitted_at: string;
  author_display_name: string | null;
  canvas_template_categories: { name: string } | null;
}

const WITH_CATEGORY: TableQuery = { select: '*, canvas_template_categories(name)' };

/** Canvases that users share with each other as templates. */
export class CanvasShareService {
  constructor(private readonly storage = new OssService()) {}

  /** Everything the signed-in user has shared, the newest first. */
  async listMine(): Promise<CanvasTemplateSummary[]> {
    const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
    if (!loggedIn || !user) throw new Error('Sign in to view your shares');
    const { data, error } = await supabaseAuthService.getClient().read<ShareRow>('canvas_template_shares', {
      ...WITH_CATEGORY,
      where: [['user_id', 'eq', user.id]],
      order: ['submitted_at.desc'],
    });
    if (error) throw new Error(error.message);
    return Promise.all((data ?? []).map((row) => this.toSummary(row)));
  }

  private async toSummary(row: ShareRow): Promise<CanvasTemplateSummary> {
    return {
      id: row.id,
      title: row.title,
      categoryId: row.category_id,
      categoryName: row.canvas_template_categories?.name ?? '',
      coverUrl: await this.storage.signUrl(row.cover_oss_key),
      coverThumbnailUrl: await this.storage.signCoverThumbnailUrl(row.cover_oss_key, row.cover_media_type),
      coverMediaType: row.cover_media_type,
      nodeCount: row.node_count,
      isFeatured: row.is_featured ?? false,
      isOfficial: row.is_official ?? false,
      reviewStatus: row.review_status,
      ...(row.reject_reason && { rejectReason: row.reject_reason }),
      submittedAt: row.submitted_at,
      ...(row.author_display_name && { authorDisplayName: row.author_display_name }),
    };
  }
}

export const canvasShareService = new CanvasShareService();
