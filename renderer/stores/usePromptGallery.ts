import { useCallback, useEffect, useState } from 'react';
import { PROMPT_GALLERY_PAGE_SIZE } from '../../common/prompts';
import { type PromptCategory, promptListQueryForCategory } from './promptGallery';
import { usePromptList } from './usePromptList';
import { usePromptPages } from './usePromptPages';

/** So long nothing may be typed before a search is sent. */
const PAUSE_MS = 300;

/**
 * The hosted gallery of prompts: a category, or what a search finds in all of them. Nothing is asked while it is not
 * enabled.
 */
export function usePromptGallery(enabled = true) {
  const { readCategories, ...categories } = usePromptCategories(enabled);
  const [category, setCategory] = useState<PromptCategory>('featured');
  const [searchQuery, setSearchQuery] = useState('');
  const query = searchQuery.trim();
  const [asked, setAsked] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => setAsked(query), query ? PAUSE_MS : 0);
    return () => clearTimeout(timer);
  }, [query]);

  const listing = usePromptList(promptListQueryForCategory(category), enabled && !query);
  const isTyping = query !== asked;
  const search = usePromptPages(
    {
      key: asked,
      ask: (page) => appBridge.prompts.search({ query: asked, page, pageSize: PROMPT_GALLERY_PAGE_SIZE }),
      failure: 'Search failed',
    },
    enabled && query !== '' && asked !== '',
  );
  const found = { ...search, loading: search.loading || isTyping };
  const shown = query ? found : listing;

  return {
    ...shown,
    ...categories,
    /** Asks for the categories as well, when there are none. */
    retry() {
      shown.retry();
      if (categories.categories.length === 0) readCategories();
    },
    searchQuery,
    setSearchQuery,
    /** A search has been typed that is not answered yet. */
    isSearching: query !== '' && found.loading,
    category,
    /** Also leaves the search. */
    setCategory(chosen: PromptCategory) {
      setSearchQuery('');
      setCategory(chosen);
    },
  };
}

/** Without them the gallery still has its recommended prompts and its search. */
function usePromptCategories(enabled: boolean) {
  const [loaded, setLoaded] = useState<{ id: number; name: string }[]>();
  const readCategories = useCallback(() => {
    appBridge.prompts.getCategories().then(
      (answer) => setLoaded(answer.success ? (answer.data ?? []) : []),
      () => setLoaded([]),
    );
  }, []);
  useEffect(() => {
    if (enabled) readCategories();
  }, [enabled, readCategories]);
  return { categories: loaded ?? [], categoriesLoading: enabled && !loaded, readCategories };
}
