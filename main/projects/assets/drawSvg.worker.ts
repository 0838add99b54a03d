import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { answerProcess } from '../../../platform/workers';

/** Small ones are enlarged: a drawing is sharp in any size. */
answerProcess('The drawing cannot be drawn', async ({ file, width }: { file: string; width: number }) =>
  sharp(await readFile(file))
    .resize({ width })
    .webp({ quality: 80 })
    .toBuffer(),
);
