import { useEffect, useRef } from 'react';
import type { PromptGalleryItem } from '../../common/prompts';
import type { PromptFilter } from './usePromptList';

/** A tab of the template market that shows the prompt gallery's pictures instead of canvas templates. */
export const PROMPT_IMAGES_CATEGORY = 'images';

/** The tab the market opens with; none means all templates. */
export function initialTemplateMarketCategory(approvedTemplates: number): string | undefined {
  return approvedTemplates === 0 ? PROMPT_IMAGES_CATEGORY : undefined;
}

export async function openPromptGalleryAt(promptId: number): Promise<void> {
  await appBridge.tools.openPromptGallery({ promptId });
}

export async function fetchPromptById(id: number): Promise<PromptGalleryItem | undefined> {
  const answer = await appBridge.prompts.getById({ id });
  return answer.success ? (answer.data ?? undefined) : undefined;
}

/** What the gallery shows: its recommended prompts, all, or the category with this id. */
export type PromptCategory = 'featured' | 'all' | number;

export function promptListQueryForCategory(category: PromptCategory): PromptFilter {
  if (category === 'featured') return { featured: true };
  return typeof category === 'number' ? { categoryId: category } : {};
}

/** The prompt that the address of the gallery's window names: "#/prompt-gallery?promptId=12". */
export function readHashPromptId(hash: string): number | null {
  const id = Number(new URLSearchParams(hash.split('?')[1]).get('promptId'));
  return Number.isFinite(id) && id > 0 ? id : null;
}

/** Opens the prompt that the window's address names, once, among the recommended ones. Waits until it is enabled. */
export function useOpenPromptFromHash(
  openPrompt: (prompt: PromptGalleryItem) => void,
  selectCategory: (category: PromptCategory) => void,
  enabled = true,
): void {
  const latest = useRef({ openPrompt, selectCategory });
  latest.current = { openPrompt, selectCategory };
  const isOpened = useRef(false);
  useEffect(() => {
    const id = readHashPromptId(window.location.hash);
    if (id === null || !enabled || isOpened.current) return;
    fetchPromptById(id).then(
      (prompt) => {
        if (!prompt) return;
        isOpened.current = true;
        latest.current.selectCategory('featured');
        latest.current.openPrompt(prompt);
      },
      () => {},
    );
  }, [enabled]);
}
