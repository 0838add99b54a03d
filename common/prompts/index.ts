export * from './hashtags';

/** A prompt of the hosted gallery with its example pictures. */
export interface PromptGalleryItem {
  id: number;
  title: string;
  description: string;
  /** The prompt itself. */
  content: string;
  /** The same in another language, or "". */
  translatedContent: string;
  language: string;
  categoryName: string;
  featured: boolean;
  media: string[];
  mediaThumbnails: string[];
  author: { name: string; link: string };
  sourceLink: string;
  sourcePublishedAt: string;
  sourcePlatform: string;
  likes?: number;
  resultsCount?: number;
}

export const PROMPT_GALLERY_PAGE_SIZE = 20;
export const PROMPT_GALLERY_SIGN_IN_TEXT = 'Sign in to browse prompts';

export interface PromptGalleryPage {
  items: PromptGalleryItem[];
  total: number;
  /** Counted from 0. */
  page: number;
  pageSize: number;
  hasMore: boolean;
}
