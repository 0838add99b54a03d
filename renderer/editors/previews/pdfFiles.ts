/*
 * Has react-pdf take its worker, character maps, fonts and decoders from files bundled with the
 * program.
 */
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { pdfjs } from 'react-pdf';

pdfjs.GlobalWorkerOptions.workerSrc = workerUrl;

/** What the reader of PDF files asks for while it reads, shipped with the program. */
const FILES = import.meta.glob<string>(
  [
    '../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '../../../node_modules/pdfjs-dist/wasm/{openjpeg,jbig2,qcms_bg}.wasm',
  ],
  { eager: true, query: '?url&no-inline', import: 'default' },
);
/**
 * Keyed by the bare file name, which is what fetch is given below.
 */
const ADDRESSES = new Map(Object.entries(FILES).map(([path, url]) => [path.split('/').at(-1), url]));

class ShippedFiles {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = ADDRESSES.get(filename);
    if (!address) throw new Error(`Not shipped: ${filename}`);
    // The inner fetch is the global function, not this method.
    return new Uint8Array(await (await fetch(address)).arrayBuffer());
  }
}

/**
 * Keeps the loading out of the worker, which would otherwise fetch by itself and pass ShippedFiles
 * by.
 */
export const PDF_OPTIONS = { BinaryDataFactory: ShippedFiles, useWorkerFetch: false };
