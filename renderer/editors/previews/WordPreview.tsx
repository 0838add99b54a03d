import { renderAsync } from 'docx-preview';
import { useEffect, useRef, useState } from 'react';
import { assertUnpackable } from './assertUnpackable';
import { BrokenDocument } from './BrokenDocument';

/** Fonts and pictures of the file itself stand in it as data. */
const FOREIGN_ADDRESS = /@import[^;]*;|\b(url|image-set|src)\((?!\s*['"]?(data|blob):)[^)]*\)/gi;
const SAFE_LINK = /^(https?:|mailto:|#)/i;

/** A Word document as pages. */
export default function WordPreview({ bytes }: { bytes: ArrayBuffer }) {
  const page = useRef<HTMLDivElement>(null);
  const [isBroken, setBroken] = useState(false);

  useEffect(() => {
    // A later document gets a container of its own: drawing cannot be stopped.
    const container = document.createElement('div');
    page.current!.replaceChildren(container);
    const fitting = new ResizeObserver(() => shrinkToFit(container));
    fitting.observe(page.current!);
    // Off the page until they are read: a style of the file could name an address, which would be loaded.
    const styles = document.createElement('div');
    const options = { useBase64URL: true, renderAltChunks: false, breakPages: true };
    const read = async () => {
      assertUnpackable(bytes);
      await renderAsync(bytes, container, styles, options);
    };
    read()
      .then(() => {
        for (const style of styles.querySelectorAll('style')) {
          style.textContent = (style.textContent ?? '').replace(FOREIGN_ADDRESS, 'none');
        }
        container.prepend(styles);
        disarmLinks(container);
        shrinkToFit(container);
      })
      .catch((error) => {
        console.warn('[WordPreview]', error);
        setBroken(true);
      });
    return () => {
      fitting.disconnect();
      container.remove();
    };
  }, [bytes]);

  return isBroken ? <BrokenDocument /> : <div ref={page} className="word-preview" />;
}

/** Pages have the width of their paper; where there is less room, they are drawn smaller. */
function shrinkToFit(container: HTMLElement): void {
  container.style.zoom = '1';
  container.style.zoom = String(Math.min(1, container.clientWidth / container.scrollWidth));
}

/** The file may come from anyone: its links lead to web pages, which the system's browser shows. */
function disarmLinks(container: HTMLElement): void {
  for (const link of container.querySelectorAll('a')) {
    const address = link.getAttribute('href') ?? '';
    if (!SAFE_LINK.test(address)) link.removeAttribute('href');
    else if (!address.startsWith('#')) link.target = '_blank';
  }
}
