/*
 * Reads shared canvases from a hosted table and makes summaries of them, and for a single share
 * also the canvas itself. Every query for shares goes through `read`, which joins the name of the
 * category, and every row through `toSummary`, which signs the cover addresses when somebody is
 * signed in. The canvas text is kept in the storage under the key in its row, and its media
 * addresses are signed before it is parsed.
 */
import type { CanvasShareCategory } from '../../bridge';
import {
  type Canvas,
  type CanvasTemplateSummary,
  findMediaAddresses,
  readOpenCanvas,
  replaceMediaAddresses,
} from '../../common/canvas';
import { OssService, supabaseAuthService } from '../account';
import { type HostedAnswer, NonsenseAnswer, rowsOf, type TableQuery } from '../remote';

/**
 * A row as the backend gives it, together with the joined category, which may be null; the summary
 * then has an empty category name.
 */
interface ShareRow {
  id: string;
  user_id: string;
  title: string;
  category_id: number;
  cover_oss_key: string;
  cover_media_type: 'image' | 'video';
  canvas_oss_key: string;
  node_count: number;
  is_featured: boolean | null;
  is_official: boolean | null;
  review_status: CanvasTemplateSummary['reviewStatus'];
  reject_reason: string | null;
  submitted_at: string;
  author_display_name: string | null;
  canvas_template_categories: { name: string } | null;
}

export const SHARES_TABLE = 'canvas_template_shares';
const WITH_CATEGORY: TableQuery = { select: '*, canvas_template_categories(name)' };
const PAGE_SIZE = 12;

/** Canvases that users share with each other as templates. What a shared canvas holds lies in the cloud storage. */
export class CanvasShareService {
  constructor(private readonly storage = new OssService()) {}

  async listCategories(): Promise<CanvasShareCategory[]> {
    const rows = rowsOf(
      await supabaseAuthService
        .getClient()
        .read<{ id: number; name: string; sort_order: number }>('canvas_template_categories', {
          order: ['sort_order'],
        }),
    );
    return rows.map(({ id, name, sort_order: sortOrder }) => ({ id, name, sortOrder }));
  }

  /** Those that everybody may see, signed in or not. */
  async listApproved({ page = 0, categoryId, ids, ...size }: ApprovedPage = {}): Promise<{
    items: CanvasTemplateSummary[];
    total: number;
  }> {
    // The size asked for comes first, then the number of ids, then 12. Asking for 30 ids without a
    // size therefore brings them on one page.
    const { pageSize = ids?.length ?? PAGE_SIZE } = size;
    // Page 2 of 12 starts at offset 24, and a negative page is read as the first.
    const answer = await this.read({
      where: [
        ['review_status', 'eq', 'approved'],
        ...(categoryId === undefined ? [] : [['category_id', 'eq', categoryId] as const]),
        ...(ids ? [['id', 'in', ids] as const] : []),
      ] as TableQuery['where'],
      // The last key keeps a share from showing on two pages.
      order: ['is_featured.desc.nullslast', 'submitted_at.desc', 'id'],
      offset: Math.max(0, page) * pageSize,
      limit: pageSize,
      count: true,
    });
    const items = await this.toSummaries(rowsOf(answer));
    // Without a count from the backend the total covers this page only.
    return { items, total: answer.count ?? items.length };
  }

  /** Everything the signed-in user has shared, the newest first. */
  async listMine(): Promise<CanvasTemplateSummary[]> {
    const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
    // Being signed out is an error here, so that it is not taken for having shared nothing.
    if (!loggedIn || !user) throw new Error('Sign in to view your shares');
    const answer = await this.read({
      where: [['user_id', 'eq', user.id]],
      order: ['submitted_at.desc'],
    });
    return this.toSummaries(rowsOf(answer));
  }

  /** A share that others may not see yet is "not found" for them, as if there were none. */
  async getDetail(shareId: string): Promise<{ summary: CanvasTemplateSummary } & Canvas> {
    const [row] = rowsOf(await this.read({ where: [['id', 'eq', shareId]], limit: 1 }));
    // Both cases give the same error, so the caller cannot tell a hidden share from one that does
    // not exist.
    if (!row || !(await mayRead(row))) throw new Error('Not found');
    const [summary] = await this.toSummaries([row]);
    const text = await this.storage.readObjectText(row.canvas_oss_key);
    const signed = await Promise.all(
      findMediaAddresses(text, 'oss').map(
        async (address) => [address, await this.storage.signUrl(address.slice('oss://'.length))] as const,
      ),
    );
    // Only the parsing is covered. Errors from the storage or from signing reach the caller as
    // they are.
    try {
      return { summary: summary!, ...readOpenCanvas(replaceMediaAddresses(text, 'oss', new Map(signed))) };
    } catch (cause) {
      throw new NonsenseAnswer('The shared canvas cannot be read', { cause });
    }
  }

  private read(query: TableQuery): Promise<HostedAnswer<ShareRow[]>> {
    // The query is spread last, so one with a `select` of its own would lose the joined category.
    return supabaseAuthService.getClient().read<ShareRow>(SHARES_TABLE, { ...WITH_CATEGORY, ...query });
  }

  private async toSummaries(rows: ShareRow[]): Promise<CanvasTemplateSummary[]> {
    // Covers need the account's storage. Signed out, the list is still worth reading.
    const { loggedIn } = await supabaseAuthService.getCurrentSession();
    // The session is asked for once for the whole list, and the summaries keep the order of the
    // rows.
    return Promise.all(rows.map((row) => this.toSummary(row, loggedIn)));
  }

  /**
   * Without storage both cover addresses are empty strings. A missing reason or author leaves its
   * key out, while missing flags become false.
   */
  private async toSummary(row: ShareRow, hasStorage: boolean): Promise<CanvasTemplateSummary> {
    const { cover_oss_key: cover, cover_media_type: kind } = row;
    return {
      id: row.id,
      title: row.title,
      categoryId: row.category_id,
      categoryName: row.canvas_template_categories?.name ?? '',
      coverUrl: hasStorage ? await this.storage.signUrl(cover) : '',
      coverThumbnailUrl: hasStorage ? await this.storage.signCoverThumbnailUrl(cover, kind) : '',
      coverMediaType: kind,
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

interface ApprovedPage {
  /** The first is 0. */
  page?: number;
  /**
   * When absent, the number of `ids`, or else 12.
   */
  pageSize?: number;
  categoryId?: number;
  /** Only these. */
  ids?: string[];
}

/**
 * An approved share is readable without looking at the session. In any other state only the user
 * who shared it may read it.
 */
async function mayRead(row: ShareRow): Promise<boolean> {
  if (row.review_status === 'approved') return true;
  const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
  return loggedIn && user?.id === row.user_id;
}

export const canvasShareService = new CanvasShareService();
