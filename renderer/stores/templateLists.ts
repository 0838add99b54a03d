import { create } from 'zustand';
import { ipcOk } from '../../bridge';
import type { CanvasTemplateSummary } from '../../common/canvas';
import { loadInto } from './loadInto';

interface TemplateList {
  /** As they were loaded, without those that an earlier page has. */
  pages: CanvasTemplateSummary[][];
  /** On all pages. */
  total: number;
  /** Of which category; all without one. */
  categoryId?: number;
  loading: boolean;
  error: string | null;
  /** Which page was asked for last, and may have failed. */
  askedPage: number;

  /** Begins anew with the first page; another category leaves nothing of the one before. */
  list(categoryId?: number): Promise<void>;
  loadMore(): Promise<void>;
  /** Asks again for the page that has failed. */
  retry(): Promise<void>;
  /**
   * Covers can be seen for an hour: asks for new addresses for this one, and those of its page, once the old ones have
   * ended. The list stays as it is.
   */
  renewCovers(id: string): Promise<void>;
}

/** So long the media of templates can be seen at their addresses: a little less than an hour. */
export const TEMPLATE_MEDIA_LAST_MS = 55 * 60_000;

/** Shared canvases that everybody may see. Each place that shows them has a list of its own. */
function createTemplateList(pageSize: number) {
  /** Since when the covers of a page have their addresses. */
  const signedAt: number[] = [];
  const renewals = new Map<number, Promise<void>>();

  return create<TemplateList>((set, get) => {
    function loadPage(page: number): Promise<void> {
      const { categoryId } = get();
      const startedAt = Date.now();
      set({ askedPage: page });
      return loadInto(
        set,
        { loading: 'loading', error: 'error' },
        appBridge.canvasShare
          .listApproved({ page, pageSize, categoryId })
          .then((answer) => (answer.success ? ipcOk(answer) : answer)),
        'Failed to load templates',
        ({ items, total }) => {
          signedAt[page] = startedAt;
          const before = page === 0 ? [] : get().pages;
          // One that was approved meanwhile moves the others on to the next page.
          const known = new Set(before.flat().map(({ id }) => id));
          return { pages: [...before, items.filter(({ id }) => !known.has(id))], total };
        },
      );
    }

    async function renew(page: number, ids: string[]): Promise<void> {
      const startedAt = Date.now();
      const answer = await appBridge.canvasShare.listApproved({ ids });
      if (!answer.success) return;
      signedAt[page] = startedAt;
      const renewed = new Map(answer.items.map((item) => [item.id, item]));
      set((list) => ({ pages: list.pages.map((page) => page.map((item) => renewed.get(item.id) ?? item)) }));
    }

    return {
      pages: [],
      total: 0,
      loading: false,
      error: null,
      askedPage: 0,
      list(categoryId) {
        if (categoryId !== get().categoryId) set({ categoryId, pages: [], total: 0 });
        return loadPage(0);
      },
      loadMore: () => loadPage(get().pages.length),
      retry: () => loadPage(get().askedPage),
      async renewCovers(id) {
        const pages = get().pages.map((items) => items.map((item) => item.id));
        const page = pages.findIndex((ids) => ids.includes(id));
        if (page < 0 || Date.now() - signedAt[page]! < TEMPLATE_MEDIA_LAST_MS) return;
        const renewal = renewals.get(page) ?? renew(page, pages[page]!).finally(() => renewals.delete(page));
        renewals.set(page, renewal);
        await renewal;
      },
    };
  });
}

/** The market of the home page. */
export const useMarketTemplates = createTemplateList(16);
/** Beside an open template, to move on to others. */
export const useTemplateStrip = createTemplateList(48);
