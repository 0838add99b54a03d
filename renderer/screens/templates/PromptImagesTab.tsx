/*
 * Connects the featured prompts to a `PromptWall`, with texts of its own for an empty list, and
 * passes clicks on an item up to the caller.
 */
import type { PromptGalleryItem } from '../../../common/prompts';
import { useTranslation } from '../../language';
import { PromptWall } from '../../prompts';
import { useFeaturedPrompts, useProjectStore } from '../../stores';

/** The pictures that the prompt gallery recommends. */
export function PromptImagesTab({ onItemClick }: { onItemClick: (item: PromptGalleryItem) => void }) {
  const { t } = useTranslation();
  const isSignedIn = useProjectStore(({ accountLoggedIn }) => accountLoggedIn);
  // The hook may stand within the JSX because it runs unconditionally on every render.
  return (
    <PromptWall
      list={useFeaturedPrompts(isSignedIn)}
      onItemClick={onItemClick}
      none={{
        title: t('canvasTemplateMarket.imagesEmptyTitle'),
        text: t('canvasTemplateMarket.imagesEmptyDesc'),
      }}
    />
  );
}
