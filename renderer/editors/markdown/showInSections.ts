import { Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

/** In blocks, or in paragraphs of one block. A section that has grown to twice as many becomes two. */
const SIZE = 32;

/**
 * At every letter the browser looks at each block that stands beside the changed one, and a script has thousands. So
 * the page shows them in sections, and passes over those out of sight. The editor knows nothing of that: its blocks
 * stay side by side, and the sections are slots that show them.
 */
export const showInSections = $prose(
  () =>
    new Plugin({
      view(view) {
        const sections = new Sections(view.dom);
        const observer = new MutationObserver((changes) => sections.follow(changes));
        observer.observe(view.dom, { childList: true });
        return {
          update() {
            // What is new must be on the page before the editor scrolls to it.
            sections.follow(observer.takeRecords());
            sections.wakeAround(caretBlock(view));
          },
          destroy: () => observer.disconnect(),
        };
      },
    }),
);

function caretBlock(view: EditorView): Node | null {
  const { $head } = view.state.selection;
  return view.nodeDOM($head.depth > 0 ? $head.before(1) : $head.pos);
}

type Block = Element | Text;

class Sections {
  private readonly root: ShadowRoot;
  private readonly sectionOf = new WeakMap<Node, HTMLSlotElement>();
  private readonly blocksOf = new WeakMap<HTMLSlotElement, Block[]>();
  private caret: Element | undefined;

  constructor(private readonly text: HTMLElement) {
    this.root = text.shadowRoot ?? text.attachShadow({ mode: 'open', slotAssignment: 'manual' });
    this.root.replaceChildren();
    this.arrange(text.childNodes);
  }

  follow(changes: MutationRecord[]): void {
    if (changes.length === 0) return;
    this.arrange(changes.flatMap(({ addedNodes, removedNodes }) => [...addedNodes, ...removedNodes]));
  }

  /** Shows blocks that have come, gone or moved. There can be thousands of others: they stay in their section. */
  private arrange(changed: Iterable<Node>): void {
    const { sectionOf, blocksOf } = this;
    const blocks = new Set(changed);
    const sections = new Set<HTMLSlotElement>();
    for (const block of blocks) {
      const section = sectionOf.get(block);
      if (!section) continue;
      sectionOf.delete(block);
      sections.add(section);
      blocksOf.set(
        section,
        blocksOf.get(section)!.filter((other) => other !== block),
      );
    }
    for (const block of blocks) {
      if (block.parentNode === this.text && !sectionOf.has(block)) sections.add(this.take(block));
    }
    for (const section of sections) this.deal(section);
    this.wake();
  }

  /** Puts a block, and all that are new next to it, into the section of their neighbour. */
  private take(block: Node): HTMLSlotElement {
    const { sectionOf, blocksOf } = this;
    const isNew = (node: Node | null): node is Block => node !== null && !sectionOf.has(node);
    let first = block as Block;
    while (isNew(first.previousSibling)) first = first.previousSibling;
    const before = first.previousSibling as Block | null;
    const fresh: Block[] = [];
    let next: Node | null = first;
    for (; isNew(next); next = next.nextSibling) fresh.push(next);
    const neighbour = before ?? next;
    const section = neighbour
      ? sectionOf.get(neighbour)!
      : this.root.appendChild(document.createElement('slot'));
    const blocks = blocksOf.get(section) ?? [];
    blocksOf.set(section, blocks.toSpliced(before ? blocks.indexOf(before) + 1 : 0, 0, ...fresh));
    for (const one of fresh) sectionOf.set(one, section);
    return section;
  }

  /** Shows the blocks of a section, in several if they are too many. Long lists and tables have one for themselves. */
  private deal(section: HTMLSlotElement): void {
    const blocks = this.blocksOf.get(section)!;
    const most = blocks.length > 2 * SIZE ? SIZE : 2 * SIZE;
    const parts: Block[][] = [];
    let isAlone = true;
    for (const block of blocks) {
      const isLarge = block instanceof Element && block.getElementsByTagName('p').length > SIZE;
      if (isLarge || isAlone || parts.at(-1)!.length === most) parts.push([]);
      parts.at(-1)!.push(block);
      isAlone = isLarge;
    }
    let last = section;
    for (const part of parts) {
      const slot = part === parts[0] ? section : document.createElement('slot');
      if (slot !== section) last.after(slot);
      slot.assign(...part);
      this.blocksOf.set(slot, part);
      for (const block of part) this.sectionOf.set(block, slot);
      last = slot;
    }
    if (parts.length === 0) section.remove();
  }

  /** A key leads the caret only to what is laid out: to the sections next to its own, and to the ends of the text. */
  wakeAround(block: Node | null): void {
    const caret = block ? this.sectionOf.get(block) : undefined;
    if (caret === this.caret) return;
    this.caret = caret;
    this.wake();
  }

  private wake(): void {
    const { caret, root } = this;
    const awake = [caret?.previousElementSibling, caret, caret?.nextElementSibling];
    awake.push(root.firstElementChild, root.lastElementChild);
    for (const section of root.children) {
      const part = awake.includes(section) ? 'section awake' : 'section';
      if (section.getAttribute('part') !== part) section.setAttribute('part', part);
    }
  }
}
