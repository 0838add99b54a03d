import { readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { answerProcess } from '../../platform/workers';

interface Drawing {
  pdf: string;
  folder: string;
  dpi: number;
}

/** The canvas of Node.js, which the PDF library makes itself. */
interface Canvas extends HTMLCanvasElement {
  encode(format: 'png'): Promise<Uint8Array>;
}

const POINTS_PER_INCH = 72;
/** Fonts and tables for what a PDF names but does not hold. */
const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));

answerProcess('The PDF cannot be drawn', async ({ pdf, folder, dpi }: Drawing) => {
  addWhatNode20Lacks();
  const document = await getDocument({
    data: new Uint8Array(await readFile(pdf)),
    cMapUrl: `${join(library, 'cmaps')}/`,
    standardFontDataUrl: `${join(library, 'standard_fonts')}/`,
    wasmUrl: `${join(library, 'wasm')}/`,
    verbosity: 0,
  }).promise;
  const canvases = document.canvasFactory as { create(width: number, height: number): { canvas: Canvas } };
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    const viewport = page.getViewport({ scale: dpi / POINTS_PER_INCH });
    const { canvas } = canvases.create(Math.ceil(viewport.width), Math.ceil(viewport.height));
    await page.render({ canvas, viewport }).promise;
    await writeFile(join(folder, `page-${number}.png`), await canvas.encode('png'));
    page.cleanup();
  }
});

/** The PDF library is made for later versions, and uses these two of their functions. */
function addWhatNode20Lacks(): void {
  if ('withResolvers' in Promise) return;
  Object.assign(Promise, {
    withResolvers() {
      let settle = {};
      const promise = new Promise((resolve, reject) => {
        settle = { resolve, reject };
      });
      return { promise, ...settle };
    },
  });
  Object.assign(ArrayBuffer.prototype, {
    transferToFixedLength(this: ArrayBuffer, length = this.byteLength) {
      const buffer = new ArrayBuffer(length);
      new Uint8Array(buffer).set(new Uint8Array(this).subarray(0, length));
      return buffer;
    },
  });
}
