/*
 * Lets a signed-in user find prompts by category or search and opens the chosen one beside the
 * wall. Where the hosted service is absent, a notice takes the place of the gallery. The list,
 * search and category come from `usePromptGallery`, while the opened prompt is local state that a
 * click on the wall or the address hash can set. Signing out disables the search and hides the
 * categories, heading and detail.
 */
import { Images } from 'lucide-react';
import { useState } from 'react';
import type { PromptGalleryItem } from '../../../common/prompts';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { PromptWall } from '../../prompts';
import { type PromptCategory, useOpenPromptFromHash, useProjectStore, usePromptGallery } from '../../stores';
import { LeftOut, SearchField } from '../../widgets';
import { ToolWindow } from '../frame';
import { PromptDetail } from './PromptDetail';
import './PromptGallery.css';

/** Prompts with the pictures that were made with them: found by category or words, read and copied. */
export function PromptGallery() {
  // Decided before any gallery hook runs: these sit in `Gallery`, so without the service nothing
  // is subscribed to or asked for.
  if (hasHostedService()) return <Gallery />;
  return (
    <ToolWindow route="prompt-gallery" input={null}>
      <LeftOut room="prompts" icon={<Images />} />
    </ToolWindow>
  );
}

function Gallery() {
  const { t } = useTranslation();
  const isSignedIn = useProjectStore(({ accountLoggedIn }) => accountLoggedIn);
  const gallery = usePromptGallery(isSignedIn);
  const [open, setOpen] = useState<PromptGalleryItem>();
  // Signing out hides the detail but keeps `open`, so the same prompt is back after signing in
  // again.
  const isOpen = open !== undefined && isSignedIn;
  useOpenPromptFromHash(setOpen, gallery.setCategory, isSignedIn);

  const categories: { id: PromptCategory; name: string }[] = [
    { id: 'featured', name: t('canvasTemplateMarket.featured') },
    { id: 'all', name: t('canvasTemplateMarket.allCategories') },
    ...gallery.categories,
  ];
  // A search outranks the category: no category is marked then, and the heading quotes the trimmed
  // words, so ' cat ' gives “cat”. Spaces alone do not count as a search. The value also keys the
  // wall, which is mounted afresh when another category is chosen.
  const chosen = gallery.searchQuery.trim() ? undefined : gallery.category;
  const title = categories.find(({ id }) => id === chosen)?.name ?? `“${gallery.searchQuery.trim()}”`;

  // The count waits until loading has ended, so that the number of the previous list does not
  // stand beside the new heading; a total of 0 is left out.
  return (
    <ToolWindow
      route="prompt-gallery"
      input={
        <>
          <SearchField
            label={t('promptGallery.searchPlaceholder')}
            value={gallery.searchQuery}
            onChange={gallery.setSearchQuery}
            disabled={!isSignedIn}
          />
          {isSignedIn && (
            <nav className="prompt-gallery__categories">
              {categories.map(({ id, name }) => (
                <button
                  key={id}
                  type="button"
                  aria-current={id === chosen || undefined}
                  onClick={() => gallery.setCategory(id)}
                >
                  {name}
                </button>
              ))}
            </nav>
          )}
        </>
      }
      head={
        isSignedIn && (
          <>
            <h2 className="tl-one-line">{title}</h2>
            <span className="tl-figures">
              {gallery.total > 0 && !gallery.loading && t('promptGallery.count', { count: gallery.total })}
            </span>
          </>
        )
      }
    >
      <div className="prompt-gallery" data-open={isOpen || undefined}>
        {/* Another list begins at its top. */}
        <div key={String(chosen)} className="prompt-gallery__wall">
          <PromptWall
            list={gallery}
            columnWidth={220}
            openId={open?.id}
            onItemClick={setOpen}
            canCopy
            none={{ title: t('promptGallery.noneTitle'), text: t('promptGallery.noneText') }}
          />
        </div>
        {isOpen && <PromptDetail key={open.id} prompt={open} onClose={() => setOpen(undefined)} />}
      </div>
    </ToolWindow>
  );
}
