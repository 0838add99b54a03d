import { posix } from 'node:path';
import { XMLParser } from 'fast-xml-parser';
import { strFromU8, unzipSync } from 'fflate';

/** In bytes, once they are unpacked: a few megabytes of zeros can fill the memory. */
const LARGEST = 100e6;

/** An element with its children in their order; a text has its letters under "#text". */
type Part = Record<string, Part[] | string> & { ':@'?: Record<string, string> };

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  trimValues: false,
  parseTagValue: false,
});

/** What stands on the slides of a .pptx, in their order, each with its notes. */
export function readSlideTexts(bytes: Uint8Array): string[] {
  let size = 0;
  const files = unzipSync(bytes, {
    filter({ name, originalSize }) {
      const isRead =
        /^ppt\/(?:presentation\.xml|(?:slides|notesSlides)\/[^/]+\.xml)$|^ppt\/(?:slides\/)?_rels\/[^/]+\.rels$/.test(
          name,
        );
      if (isRead) size += originalSize;
      if (size > LARGEST) throw new Error('The slides are too large');
      return isRead;
    },
  });
  const read = (name: string) => (files[name] ? (parser.parse(strFromU8(files[name])) as Part[]) : []);
  const relationsOf = (name: string) => {
    const { dir, base } = posix.parse(name);
    return find(read(`${dir}/_rels/${base}.rels`), 'Relationship').map(({ ':@': facts = {} }) => ({
      id: facts.Id,
      target: posix.join(dir, facts.Target ?? ''),
    }));
  };
  const presentation = 'ppt/presentation.xml';
  if (!files[presentation]) throw new Error('This is no PPTX file');
  const slides = new Map(relationsOf(presentation).map(({ id, target }) => [id, target]));
  return find(read(presentation), 'p:sldId').map(({ ':@': facts = {} }) => {
    const slide = slides.get(facts['r:id']) ?? '';
    const notes = relationsOf(slide).find(({ target }) => target.includes('/notesSlides/'));
    const said = notes ? paragraphsOf(read(notes.target)) : '';
    return [paragraphsOf(read(slide)), said && `[notes]\n${said}`].filter(Boolean).join('\n');
  });
}

function find(parts: readonly Part[], name: string): Part[] {
  return parts.flatMap((part) => [
    ...(name in part ? [part] : []),
    ...childrenOf(part).flatMap((child) => find([child], name)),
  ]);
}

function childrenOf(part: Part): Part[] {
  return Object.values(part).flatMap((value) => (Array.isArray(value) ? value : []));
}

function paragraphsOf(parts: readonly Part[]): string {
  return find(parts, 'a:p')
    .map((part) => textOf(part).trim())
    .filter(Boolean)
    .join('\n');
}

function textOf(part: Part): string {
  if (typeof part['#text'] === 'string') return part['#text'];
  // The number of the slide, or a date.
  if ('a:fld' in part) return '';
  if ('a:br' in part) return '\n';
  return childrenOf(part).map(textOf).join('');
}
