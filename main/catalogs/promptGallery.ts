/*
 * Reads the prompt gallery from the hosted backend and turns its rows into the items that windows
 * show. Every query checks the session before it gets a client, so a signed-out user is refused
 * without a gallery request. Paged queries bring their page numbers into range first and wrap the
 * rows with a total; the full ones read everything through `readAll`. All prompt rows pass through
 * one mapping, which replaces nulls with defaults.
 */
import {
  PROMPT_GALLERY_PAGE_SIZE,
  PROMPT_GALLERY_SIGN_IN_TEXT,
  type PromptGalleryItem,
  type PromptGalleryPage,
} from '../../common/prompts';
import { supabaseAuthService } from '../account';
import { type HostedClient, hostedFailure, NO_SINGLE_ROW, rowsOf, type TableQuery } from '../remote';

interface PromptRow {
  id: number;
  title: string;
  description: string | null;
  content: string;
  translated_content: string | null;
  language: string;
  featured: boolean;
  media: string[] | null;
  media_thumbnails: string[] | null;
  author_name: string | null;
  author_link: string | null;
  source_link: string | null;
  source_published_at: string | null;
  source_platform: string | null;
  likes: number | null;
  results_count: number | null;
  /** Joined by a listing; a search names the category beside its own columns. */
  categories?: { name: string } | null;
  category_name?: string | null;
  /**
   * Repeated on the rows of a search, as a number or as text, and therefore converted before use.
   */
  total_count?: number | string;
}

interface PageRequest {
  page?: number;
  pageSize?: number;
}

/** Prompts without a category are not shown. */
const WITH_CATEGORY = { select: '*, categories!inner(id, name)', order: ['id'] } satisfies TableQuery;

/** The gallery is for accounts only; asked before every query. */
export async function requirePromptGalleryLogin(): Promise<void> {
  const { loggedIn } = await supabaseAuthService.getCurrentSession();
  if (!loggedIn) throw new Error(PROMPT_GALLERY_SIGN_IN_TEXT);
}

/**
 * The one way to a client in this module; a new query that took the client directly would skip the
 * login check.
 */
async function openGallery(): Promise<HostedClient> {
  await requirePromptGalleryLogin();
  return supabaseAuthService.getClient();
}

export async function listPromptGalleryPage(
  wanted: PageRequest & { featured?: boolean; categoryId?: number | string | null },
): Promise<PromptGalleryPage> {
  const gallery = await openGallery();
  const { page, pageSize } = readPage(wanted);
  const where: TableQuery['where'] = [];
  if (wanted.featured) where.push(['featured', 'eq', true]);
  // Compared with undefined and null rather than tested for truth, because 0 must filter too:
  // category 0 gives an empty page, not the whole gallery.
  if (wanted.categoryId !== undefined && wanted.categoryId !== null) {
    where.push(['category_id', 'eq', wanted.categoryId]);
  }
  const answer = await gallery.read<PromptRow>('prompt_gallery', {
    ...WITH_CATEGORY,
    where,
    offset: page * pageSize,
    limit: pageSize,
    count: true,
  });
  const rows = rowsOf(answer, 'Failed to list prompts');
  // The count covers all matches, not just this page. Without one, the number of rows at hand
  // stands in.
  return toPagedList(rows.map(mapPromptGalleryRow), answer.count ?? rows.length, page, pageSize);
}

export async function searchPromptGallery(
  wanted: PageRequest & { query?: string },
): Promise<PromptGalleryPage> {
  const gallery = await openGallery();
  const { page, pageSize } = readPage(wanted);
  const text = wanted.query?.trim();
  // Blank text gives an empty page without a search. The login check has already run, so a
  // signed-out user still gets the sign-in error.
  if (!text) return toPagedList([], 0, page, pageSize);
  const answer = await gallery.call<PromptRow>('search_prompts', {
    search_text: text,
    lang_filter: 'all',
    page_limit: pageSize,
    page_offset: page * pageSize,
  });
  const rows = rowsOf(answer, 'Search failed');
  // The total is read from the first row, so a page without rows reports 0.
  return toPagedList(rows.map(mapPromptGalleryRow), Number(rows[0]?.total_count ?? 0), page, pageSize);
}

/**
 * `readAll` is needed because one answer of the backend may hold only part of the table; a plain
 * `read` could cut the list short without an error.
 */
export async function queryAllPrompts(): Promise<PromptGalleryItem[]> {
  const answer = await (await openGallery()).readAll<PromptRow>('prompt_gallery', WITH_CATEGORY);
  return rowsOf(answer, 'Failed to fetch prompts').map(mapPromptGalleryRow);
}

export async function queryFeaturedPrompts(): Promise<PromptGalleryItem[]> {
  const where: TableQuery['where'] = [['featured', 'eq', true]];
  const answer = await (await openGallery()).readAll<PromptRow>('prompt_gallery', {
    ...WITH_CATEGORY,
    where,
  });
  return rowsOf(answer, 'Failed to fetch featured prompts').map(mapPromptGalleryRow);
}

export async function queryPromptCategories(): Promise<{ id: number; name: string }[]> {
  const query = { select: 'id, name', order: ['id'] };
  const answer = await (await openGallery()).readAll<{ id: number; name: string }>('categories', query);
  return rowsOf(answer, 'Failed to fetch categories');
}

/** Null when there is no such prompt. */
export async function queryPromptById(id: number): Promise<PromptGalleryItem | null> {
  // Unlike `WITH_CATEGORY`, this join is not an inner one, so a prompt whose category is gone is
  // still found and gets the default category name.
  const { data, error } = await (await openGallery()).readOne<PromptRow>('prompt_gallery', {
    select: '*, categories(id, name)',
    where: [['id', 'eq', id]],
  });
  // Finding no row is reported as an error by the backend, but here it is an ordinary result and
  // leads to null. Other errors are thrown.
  if (error && error.code !== NO_SINGLE_ROW) {
    throw hostedFailure(error, `Failed to fetch prompt: ${error.message}`);
  }
  return data && mapPromptGalleryRow(data);
}

/**
 * Pages count from 0: a missing or negative page becomes 0. The page size is taken as given, with
 * the default only when it is missing.
 */
function readPage({ page, pageSize }: PageRequest): { page: number; pageSize: number } {
  return { page: Math.max(0, page ?? 0), pageSize: pageSize ?? PROMPT_GALLERY_PAGE_SIZE };
}

function toPagedList(
  items: PromptGalleryItem[],
  total: number,
  page: number,
  pageSize: number,
): PromptGalleryPage {
  // `page` counts from 0, so `(page + 1) * pageSize` is where the next page starts. With 41
  // prompts and 20 to a page, page 1 gives 40 < 41 and there is more; page 2 gives 60 and there is
  // not.
  return { items, total, page, pageSize, hasMore: (page + 1) * pageSize < total };
}

/**
 * Takes rows of listings and of searches: the category name is looked for beside the columns
 * first, then in the join. Texts and lists that are null become empty, while `likes` and
 * `resultsCount` are left out unless they are numbers, so that unknown differs from 0.
 */
export function mapPromptGalleryRow(row: PromptRow): PromptGalleryItem {
  return {
    id: row.id,
    title: row.title,
    description: row.description ?? '',
    content: row.content,
    translatedContent: row.translated_content ?? '',
    language: row.language,
    categoryName: row.category_name ?? row.categories?.name ?? '默认',
    featured: row.featured,
    media: row.media ?? [],
    mediaThumbnails: row.media_thumbnails ?? [],
    author: { name: row.author_name ?? '', link: row.author_link ?? '' },
    sourceLink: row.source_link ?? '',
    sourcePublishedAt: row.source_published_at ?? '',
    sourcePlatform: row.source_platform ?? '',
    ...(typeof row.likes === 'number' && { likes: row.likes }),
    ...(typeof row.results_count === 'number' && { resultsCount: row.results_count }),
  };
}
