import { PROMPT_GALLERY_PAGE_SIZE } from '../../common/prompts';
import { usePromptPages } from './usePromptPages';

export interface PromptFilter {
  featured?: boolean;
  categoryId?: number;
}

export type PromptList = ReturnType<typeof usePromptList>;

/** The prompts of the hosted gallery that fit a filter, page by page. Nothing is asked while it is not enabled. */
export function usePromptList({ featured, categoryId }: PromptFilter, enabled = true) {
  return usePromptPages(
    {
      key: `${featured} ${categoryId}`,
      ask: (page) =>
        appBridge.prompts.list({ page, pageSize: PROMPT_GALLERY_PAGE_SIZE, featured, categoryId }),
      failure: 'Failed to load prompts',
    },
    enabled,
  );
}

/** The prompts that the gallery recommends. */
export function useFeaturedPrompts(enabled = true) {
  return usePromptList({ featured: true }, enabled);
}
