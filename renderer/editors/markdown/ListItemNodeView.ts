import { listItemBlockConfig, listItemBlockView } from '@milkdown/kit/component/list-item-block';
import type { Editor } from '@milkdown/kit/core';
import { listItemSchema } from '@milkdown/kit/preset/commonmark';
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView, NodeView, ViewMutationRecord } from '@milkdown/kit/prose/view';
import { $view } from '@milkdown/kit/utils';

type RenderLabel = (item: {
  label: string;
  listType: string;
  checked?: boolean;
  readonly: boolean;
}) => string;

/** The kit starts a little program of its own for each point of a list: a script has thousands. */
export async function addListItems(editor: Editor): Promise<void> {
  await editor.remove(listItemBlockView);
  editor.use(
    $view(listItemSchema.node, (ctx) => {
      const { renderLabel } = ctx.get(listItemBlockConfig.key);
      return (node, view, getPosition) =>
        new ListItemNodeView(node, view, getPosition, renderLabel as RenderLabel);
    }),
  );
}

/** A point of a list: its bullet, number or box, and its text. */
class ListItemNodeView implements NodeView {
  readonly dom = element('div', 'milkdown-list-item-block');
  readonly contentDOM = element('div', 'children');
  private readonly item = element('li', 'list-item');
  private readonly label = element('span', '');

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPosition: () => number | undefined,
    private readonly renderLabel: RenderLabel,
  ) {
    const frame = element('div', 'label-wrapper');
    frame.contentEditable = 'false';
    frame.addEventListener('pointerdown', this.check);
    frame.append(this.label);
    this.item.append(frame, this.contentDOM);
    // The kit's styles want the frame around the point; a screen reader wants the point right in its list.
    this.dom.setAttribute('role', 'listitem');
    this.item.setAttribute('role', 'none');
    this.dom.append(this.item);
    this.show();
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false;
    const isSame = node.sameMarkup(this.node);
    this.node = node;
    if (!isSame) this.show();
    return true;
  }

  selectNode(): void {
    this.dom.classList.add('selected');
    this.item.classList.add('ProseMirror-selectednode');
  }

  deselectNode(): void {
    this.dom.classList.remove('selected');
    this.item.classList.remove('ProseMirror-selectednode');
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection') return false;
    return !this.contentDOM.contains(target) || (target === this.contentDOM && type === 'attributes');
  }

  private show(): void {
    const { label, listType, checked } = this.node.attrs;
    const readonly = !this.view.editable;
    const isTask = typeof checked === 'boolean';
    const kind = isTask ? (checked ? 'checked' : 'unchecked') : listType === 'bullet' ? 'bullet' : 'ordered';
    this.label.className = `milkdown-icon label ${readonly ? 'readonly ' : ''}${kind}`;
    const icon = this.renderLabel({ label, listType, checked, readonly });
    // A box is a picture of the kit; the rest is text, and can come from a page the user has copied.
    if (isTask) this.label.innerHTML = icon;
    else this.label.textContent = icon;
  }

  private readonly check = (event: Event): void => {
    const { checked } = this.node.attrs;
    if (typeof checked !== 'boolean') return;
    event.stopPropagation();
    event.preventDefault();
    const position = this.getPosition();
    if (!this.view.editable || position === undefined) return;
    if (!this.view.hasFocus()) this.view.focus();
    this.view.dispatch(this.view.state.tr.setNodeAttribute(position, 'checked', !checked));
  };
}

function element(tag: string, className: string): HTMLElement {
  const made = document.createElement(tag);
  made.className = className;
  return made;
}
