/*
 * Turns the dialog that the menu has open into the matching widget, and draws nothing while there
 * is none. The kind of the dialog decides which fields it carries, and each case wires them to a
 * function of the feed state or, for deleting, back to the menu. Both ways of adding a source also
 * report to the menu where the new one went, once the request has succeeded.
 */
import { useTranslation } from '../../language';
import { DeleteDialog } from '../../widgets';
import { AddRssSourceDialog } from './dialogs/AddRssSourceDialog';
import { CategoryEditDialog } from './dialogs/CategoryEditDialog';
import { FeedEditDialog } from './dialogs/FeedEditDialog';
import type { InspirationFeedState } from './useInspirationFeed';
import type { SourceMenu } from './useSourceMenu';

/** What the menu of the sources has opened. */
export function SourceDialogs({ feed, menu }: { feed: InspirationFeedState; menu: SourceMenu }) {
  const { t } = useTranslation();
  const { dialog, closeDialog: onClose, onPlaced } = menu;
  const { categories } = feed;
  // Handed to the category dialog as the titles already in use.
  const titles = categories.map(({ title }) => title);

  switch (dialog?.kind) {
    case 'newCategory':
      return (
        <CategoryEditDialog
          mode="create"
          existingTitles={titles}
          onConfirm={feed.createCategory}
          onClose={onClose}
        />
      );
    case 'renameCategory': {
      // The category's own title is left out of the existing ones below, so that keeping it does
      // not count as a clash. With "News" and "Art", renaming "News" passes on just "Art".
      const { id, title } = dialog.category;
      return (
        <CategoryEditDialog
          mode="edit"
          initialTitle={title}
          existingTitles={titles.filter((other) => other !== title)}
          onConfirm={(renamed) => feed.updateCategory(id, renamed)}
          onClose={onClose}
        />
      );
    }
    case 'newFeed':
      return (
        <FeedEditDialog
          mode="create"
          categories={categories}
          initialData={{ category_id: dialog.categoryId }}
          onDiscover={feed.discoverSubscriptions}
          onConfirm={async (added) => {
            // The answer goes back to the dialog on failure too; onPlaced is called on success
            // alone, with the category chosen in the form.
            const answer = await feed.createFeed(added);
            if (answer.success) onPlaced(added.category_id);
            return answer;
          }}
          onClose={onClose}
        />
      );
    case 'editFeed': {
      // A feed without a category gives an undefined category_id, so the form starts with none
      // chosen.
      const { id, feed_url, title, category } = dialog.feed;
      return (
        <FeedEditDialog
          mode="edit"
          categories={categories}
          initialData={{ feed_url, title, category_id: category?.id }}
          onDiscover={feed.discoverSubscriptions}
          onConfirm={(changed) => feed.updateFeed(id, changed)}
          onClose={onClose}
        />
      );
    }
    case 'addRss':
      return (
        <AddRssSourceDialog
          onPreview={feed.previewFeedEntries}
          onAdd={async (url) => {
            // Just an address is entered here, so the category to report comes from the answer and
            // not from the form.
            const answer = await feed.addFeedToAll(url);
            if (answer.success) onPlaced(answer.categoryId);
            return answer;
          }}
          onClose={onClose}
        />
      );
    case 'delete': {
      const { source } = dialog;
      // The kind picks both the name and the question; the two must agree, as the name is filled
      // into the question.
      const isCategory = source.kind === 'category';
      const name = isCategory ? source.category.title : source.feed.title;
      return (
        <DeleteDialog
          title={t('inspiration.delete')}
          onClose={onClose}
          onDelete={() => void menu.remove(source)}
        >
          {t(isCategory ? 'inspiration.confirmDeleteCategory' : 'inspiration.confirmDeleteFeed', { name })}
        </DeleteDialog>
      );
    }
    default:
      return null;
  }
}
