/** How far a page is scrolled, and by which block: the heights of those that were never in sight are guessed. */
interface Place {
  top: number;
  block: number;
  /** From the top of the page to that of the block. */
  distance: number;
}

const lastPlaces = new Map<string, Place>();

/** Notes where the text of this name was last seen. */
export function keepPlace(textKey: string, page: Element): void {
  const blocks = page.querySelector('.ProseMirror')?.children ?? [];
  const block = findTopBlock(page, blocks);
  const distance = blocks[block] ? distanceTo(blocks[block], page) : 0;
  lastPlaces.set(textKey, { top: page.scrollTop, block, distance });
}

export function returnToPlace(textKey: string, page: Element): void {
  const place = lastPlaces.get(textKey);
  if (!place) return;
  page.scrollTop = place.top;
  const block = page.querySelector('.ProseMirror')?.children[place.block];
  if (block) page.scrollTop += distanceTo(block, page) - place.distance;
}

/** The first block that reaches into the page. */
function findTopBlock(page: Element, blocks: ArrayLike<Element>): number {
  const { top } = page.getBoundingClientRect();
  let [first, last] = [0, blocks.length - 1];
  while (first < last) {
    const middle = (first + last) >> 1;
    if (blocks[middle]!.getBoundingClientRect().bottom > top) last = middle;
    else first = middle + 1;
  }
  return first;
}

function distanceTo(block: Element, page: Element): number {
  return block.getBoundingClientRect().top - page.getBoundingClientRect().top;
}
