/*
 * Draws the YAML header node as a list of its pairs together with a textarea that holds the raw
 * text. Typing runs `store`, which puts the text into the node's `rawYaml` attribute by a
 * transaction; `update` then receives the new node and redraws both parts through `show`. So the
 * attribute in the document is what counts, and the DOM only follows it.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView, NodeView, ViewMutationRecord } from '@milkdown/kit/prose/view';
import { t } from '../../language';
import { parseFrontmatterPairs } from './frontmatterPairs';

/** The header of a document: its YAML, or rows of keys and values where the style shows a text to read. */
export class FrontmatterNodeView implements NodeView {
  readonly dom = document.createElement('div');
  private readonly preview = document.createElement('dl');
  private readonly editor = document.createElement('textarea');

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPosition: () => number | undefined,
  ) {
    this.dom.className = 'frontmatter-node';
    this.dom.dataset.type = node.type.name;
    this.dom.contentEditable = 'false';
    this.preview.className = 'frontmatter-node__preview';
    this.editor.className = 'frontmatter-node__editor';
    this.editor.spellcheck = false;
    this.editor.setAttribute('aria-label', t('fileEditor.markdown.frontmatter'));
    // At each letter and not only on leaving: a window can close with the caret still in here.
    this.editor.addEventListener('input', this.store);
    this.dom.append(this.preview, this.editor);
    this.show();
  }

  update(node: Node): boolean {
    // With false the editor drops this view and builds one that fits the other type.
    if (node.type !== this.node.type) return false;
    this.node = node;
    this.show();
    return true;
  }

  stopEvent(event: Event): boolean {
    // Keys and clicks in the textarea stay with the browser; otherwise the editor would take them
    // as commands for the document.
    return event.target === this.editor;
  }

  ignoreMutation(_change: ViewMutationRecord): boolean {
    // `show` rewrites the DOM itself, and the editor must not read that as an edit of the
    // document.
    return true;
  }

  destroy(): void {
    this.editor.removeEventListener('input', this.store);
  }

  private show(): void {
    const { rawYaml } = this.node.attrs;
    // Setting the text would move the caret to its end.
    if (this.editor.value !== rawYaml) this.editor.value = rawYaml;
    // One row for each line: "a: 1\nb: 2" gives 2, and an empty header still gets 1.
    this.editor.rows = rawYaml.split('\n').length;
    this.preview.replaceChildren(...describe(rawYaml));
  }

  /**
   * An arrow function keeps `this` when called as a listener, and `destroy` can remove the very
   * same function.
   */
  private readonly store = (): void => {
    const position = this.getPosition();
    const rawYaml = this.editor.value.replaceAll('\r\n', '\n');
    // The position is undefined once the node has left the document.
    if (!this.view.editable || position === undefined || rawYaml === this.node.attrs.rawYaml) return;
    // `undefined` keeps the node's type; the attributes are replaced as a whole.
    this.view.dispatch(this.view.state.tr.setNodeMarkup(position, undefined, { rawYaml }));
  };
}

function describe(yaml: string): (globalThis.Node | string)[] {
  const pairs = parseFrontmatterPairs(yaml);
  // Text that yields no pairs is shown as it stands, and mere blanks give way to a notice.
  if (pairs.length === 0) return [yaml.trim() || t('fileEditor.markdown.emptyFrontmatter')];
  return pairs.flatMap(([key, value]) => [element('dt', key), element('dd', value || '—')]);
}

function element(tag: string, text: string): HTMLElement {
  const made = document.createElement(tag);
  made.textContent = text;
  return made;
}
