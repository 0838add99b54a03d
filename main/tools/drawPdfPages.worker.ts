/*
 * Answers a request of its parent process by drawing each page of a PDF into a folder, as
 * page-1.png, page-2.png and so on. Pages are drawn one after another, and each is written before
 * the next is opened.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { answerProcess } from '../../platform/workers';
import { openPdf } from './files/openPdf';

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

answerProcess('The PDF cannot be drawn', async ({ pdf, folder, dpi }: Drawing) => {
  const document = await openPdf(pdf);
  const canvases = document.canvasFactory as { create(width: number, height: number): { canvas: Canvas } };
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    // At 144 dpi the scale is 2: a page 612 points wide becomes 1224 pixels.
    const viewport = page.getViewport({ scale: dpi / POINTS_PER_INCH });
    const { canvas } = canvases.create(Math.ceil(viewport.width), Math.ceil(viewport.height));
    await page.render({ canvas, viewport }).promise;
    await writeFile(join(folder, `page-${number}.png`), await canvas.encode('png'));
    page.cleanup();
  }
});
