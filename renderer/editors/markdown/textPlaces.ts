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
  const text = page.querySelector('.ProseMirror');
  // By sections first: to measure one block, the browser lays out its whole section.
  const section = findTop(page, text?.shadowRoot?.children as HTMLCollectionOf<HTMLSlotElement> | undefined);
  const block = findTop(page, section?.assignedElements());
  if (!text || !block) return;
  const place = { block: [...text.children].indexOf(block), distance: distanceTo(block, page) };
  lastPlaces.set(textKey, { top: page.scrollTop, ...place });
}

export function returnToPlace(textKey: string, page: Element): void {
  const place = lastPlaces.get(textKey);
  if (!place) return;
  page.scrollTop = place.top;
  const block = page.querySelector('.ProseMirror')?.children[place.block];
  if (block) page.scrollTop += distanceTo(block, page) - place.distance;
}

/** The first of these elements that reaches into the page. */
function findTop<Found extends Element>(page: Element, elements: ArrayLike<Found> = []): Found | undefined {
  const { top } = page.getBoundingClientRect();
  let [first, last] = [0, elements.length - 1];
  while (first < last) {
    const middle = (first + last) >> 1;
    if (elements[middle]!.getBoundingClientRect().bottom > top) last = middle;
    else first = middle + 1;
  }
  return elements[first];
}

function distanceTo(block: Element, page: Element): number {
  return block.getBoundingClientRect().top - page.getBoundingClientRect().top;
}
