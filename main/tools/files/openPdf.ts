import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';

/** Fonts and tables for what a PDF names but does not hold. */
const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));

/** Only for a process of its own: some files make the library work for ever, or use up the memory. */
export async function openPdf(file: string) {
  addWhatNode20Lacks();
  return getDocument({
    data: new Uint8Array(await readFile(file)),
    cMapUrl: `${join(library, 'cmaps')}/`,
    standardFontDataUrl: `${join(library, 'standard_fonts')}/`,
    wasmUrl: `${join(library, 'wasm')}/`,
    verbosity: 0,
  }).promise;
}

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
