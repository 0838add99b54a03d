import type { PromptGalleryItem } from '../../common/prompts';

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
