import { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';

/**
 * Each point of a list notes its number. The kit's own plugin for this takes places within a list for places in the
 * document, and so empties the header, or whatever stands first.
 */
export const labelPoints = $prose(
  () =>
    new Plugin({
      appendTransaction(transactions, _, { doc, schema, tr }) {
        const isTyping = transactions.every(
          (transaction) => transaction.isGeneric && transaction.getMeta('addToHistory') !== false,
        );
        if (!isTyping) return null;
        const orderedList = schema.nodes.ordered_list!;
        doc.descendants((list, at) => {
          if (!/_list$/.test(list.type.name)) return !list.isTextblock;
          const isOrdered = list.type === orderedList;
          // A list is of the kind of its first point, which can come from another one.
          if (!isOrdered && list.firstChild?.attrs.listType !== 'ordered') return true;
          if (!isOrdered) tr.setNodeMarkup(at, orderedList, { spread: list.attrs.spread });
          const first = isOrdered ? list.attrs.order : 1;
          list.forEach(({ attrs }, offset, index) => {
            const label = `${first + index}.`;
            if (attrs.label === label && attrs.listType === 'ordered') return;
            tr.setNodeMarkup(at + 1 + offset, undefined, { ...attrs, label, listType: 'ordered' });
          });
          return true;
        });
        return tr.docChanged ? tr : null;
      },
    }),
);
