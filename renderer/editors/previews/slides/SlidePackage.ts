import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from 'fflate';
import { assertUnpackable } from '../assertUnpackable';

/** Films and sounds are not, and are what makes a deck large. */
const isDrawn = (name: string) => /\.(xml|rels|png|jpe?g|gif|svg|webp|bmp)$/i.test(name);

const ATTRIBUTES = /\s[^\s=/>]+\s*=\s*("[^"]*"|'[^']*')/g;
/** An element that names a colour, or what the theme's colours stand for. */
const COLOUR_ELEMENT = new RegExp(`<[^\\s/>]*(Clr|clrMap)((${ATTRIBUTES.source})*)`, 'g');

/** The zipped parts of a deck. */
export class SlidePackage {
  private readonly files: Record<string, Uint8Array>;

  constructor(bytes: ArrayBuffer) {
    assertUnpackable(bytes, isDrawn);
    this.files = unzipSync(new Uint8Array(bytes), { filter: ({ name }) => isDrawn(name) });
  }

  /** The deck for the program that draws it: without films, and without what would tell a stranger that it was opened. */
  forDrawing(): ArrayBuffer {
    if (!this.files['ppt/presentation.xml']) throw new Error('The presentation lacks ppt/presentation.xml');
    const parts = Object.entries(this.files).map(([name, bytes]) => [
      name,
      [/\.xml$/i.test(name) ? strToU8(tidyPart(strFromU8(bytes))) : bytes, { level: 0 }],
    ]);
    return zipSync(Object.fromEntries(parts) as Zippable).buffer as ArrayBuffer;
  }
}

function tidyPart(xml: string): string {
  // It could give elements values that no rule below sees.
  if (/<!DOCTYPE/i.test(xml)) throw new Error('A part of the presentation has a document type of its own');
  return (
    xml
      .replace(COLOUR_ELEMENT, (element) =>
        element.replace(ATTRIBUTES, (attribute, value: string) =>
          // Colours become styles, in which an address could hide.
          /^[A-Za-z0-9-]*$/.test(value.slice(1, -1)) ? attribute : attribute.replace(value, '"000000"'),
        ),
      )
      // Without a scale longer texts would shrink until nobody can read them.
      .replace(/<a:normAutofit\s*\/>/g, '<a:noAutofit/>')
  );
}
