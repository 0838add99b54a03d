/*
 * Draws a deck into a div with the pptx-renderer library, and shows BrokenDocument when reading or
 * drawing fails. The bytes go through SlidePackage first, then through the library's parser, and
 * lose their outside relations before a viewer sees them.
 */
import { buildPresentation, PptxViewer, type PresentationData, parseZip } from '@aiden0z/pptx-renderer';
import { useEffect, useRef, useState } from 'react';
import { BrokenDocument } from '../BrokenDocument';
import { SlidePackage } from './SlidePackage';
import './SlidesPreview.css';

/** The slides of a presentation, drawn from its file. */
export default function SlidesPreview({ bytes }: { bytes: ArrayBuffer }) {
  const list = useRef<HTMLDivElement>(null);
  const [isBroken, setBroken] = useState(false);
  useEffect(() => {
    let viewer: PptxViewer | undefined;
    // Reading takes a while; without this flag a viewer could be made after the cleanup has run,
    // and nobody would destroy it.
    let isLeft = false;
    const draw = async () => {
      const presentation = await readPresentation(bytes);
      if (isLeft || !list.current) return;
      viewer = new PptxViewer(list.current, { pdfjs: false });
      viewer.load(presentation);
      await viewer.renderList({ windowed: true });
    };
    draw().catch((error) => {
      console.warn('[SlidesPreview]', error);
      // A failure that comes after the cleanup must not mark a later document as broken.
      if (!isLeft) setBroken(true);
    });
    return () => {
      isLeft = true;
      viewer?.destroy();
    };
  }, [bytes]);

  return isBroken ? <BrokenDocument /> : <div ref={list} className="tl-sheet slides-preview" />;
}

async function readPresentation(bytes: ArrayBuffer): Promise<PresentationData> {
  const files = await parseZip(new SlidePackage(bytes).forDrawing());
  const presentation = buildPresentation(files, { lazySlides: true });
  const { slides, layouts, masters } = presentation;
  // Slides, layouts and masters each have relations of their own, so all three are walked. A
  // relation without a mode counts as internal.
  for (const { rels } of [...slides, ...layouts.values(), ...masters.values()]) {
    for (const [id, { targetMode = 'Internal' }] of rels) {
      // Links too: a picture can name a link. Fetched, each would tell its owner that the deck was opened.
      if (targetMode !== 'Internal') rels.delete(id);
    }
  }
  return presentation;
}
