import sharp from 'sharp';
import { answerProcess } from '../../platform/workers';

interface Drawing {
  svg: Uint8Array;
  width?: number;
}

/** Of a drawing that is wanted as it is: no reader takes more pixels. */
const LARGEST = { width: 4096, height: 4096, fit: 'inside', withoutEnlargement: true } as const;

// With a width, small ones are enlarged: a drawing is sharp in any size.
answerProcess('The drawing cannot be drawn', async ({ svg, width }: Drawing) =>
  sharp(svg)
    .resize(width ? { width } : LARGEST)
    .png()
    .toBuffer(),
);
