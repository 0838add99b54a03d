import type { PromptGalleryItem } from '../../common/prompts';

export function pictureOfPrompt({ mediaThumbnails, media }: PromptGalleryItem): string | undefined {
  return mediaThumbnails[0] ?? media[0];
}

/** The text that is used: the translation, if there is one. */
export function promptTextOf({ translatedContent, content }: PromptGalleryItem): string {
  return translatedContent || content;
}
