import { strFromU8, unzipSync } from 'fflate';
import { assertUnpackable } from '../assertUnpackable';
import { extensionOf } from '../documentKinds';
import { resolveRelative } from '../resolveRelative';
import { find, findAll } from './xml';

const MEDIA_TYPES: Record<string, string> = { svg: 'image/svg+xml', jpg: 'image/jpeg' };

/** Films and sounds are not, and are what makes a deck large. */
const isDrawn = (name: string) => /\.(xml|rels|png|jpe?g|gif|svg|webp|bmp)$/i.test(name);

/** A part of the file with the parts it refers to. */
export interface Part {
  path: string;
  root: Element;
  /** Paths by the id that the part's elements use. */
  related: Map<string, { type: string; path: string }>;
}

/** The zipped parts of an Office file. */
export class SlidePackage {
  private readonly files: Record<string, Uint8Array>;
  private readonly pictures = new Map<string, string>();

  constructor(bytes: ArrayBuffer) {
    assertUnpackable(bytes, isDrawn);
    this.files = unzipSync(new Uint8Array(bytes), { filter: ({ name }) => isDrawn(name) });
  }

  read(path: string): Part {
    const root = this.parse(path);
    if (!root) throw new Error(`The presentation lacks ${path}`);
    const [folder, name] = split(path);
    const relations = findAll(this.parse(`${folder}/_rels/${name}.rels`), 'Relationship');
    const related = relations.map((relation) => {
      const target = relation.getAttribute('Target') ?? '';
      const type = relation.getAttribute('Type')?.split('/').at(-1) ?? '';
      return [relation.getAttribute('Id') ?? '', { type, path: resolveRelative(folder, target) }] as const;
    });
    return { path, root, related: new Map(related) };
  }

  /** The one part of a type that another refers to: a slide's layout, a layout's master. */
  readRelated(part: Part | undefined, type: string): Part | undefined {
    const relation = [...(part?.related.values() ?? [])].find((candidate) => candidate.type === type);
    return relation && this.files[relation.path] ? this.read(relation.path) : undefined;
  }

  /** An address for the picture that an element embeds, until `release`. */
  pictureUrl(part: Part, blip: Element | undefined): string | undefined {
    const path = part.related.get(blip?.getAttribute('r:embed') ?? '')?.path;
    const bytes = path ? this.files[path] : undefined;
    if (!path || !bytes) return undefined;
    const extension = extensionOf(path);
    const type = MEDIA_TYPES[extension] ?? `image/${extension}`;
    const url = this.pictures.get(path) ?? URL.createObjectURL(new Blob([bytes as BlobPart], { type }));
    this.pictures.set(path, url);
    return url;
  }

  release(): void {
    for (const url of this.pictures.values()) URL.revokeObjectURL(url);
  }

  private parse(path: string): Element | undefined {
    const bytes = this.files[path];
    return bytes && new DOMParser().parseFromString(strFromU8(bytes), 'application/xml').documentElement;
  }
}

function split(path: string): [folder: string, name: string] {
  const slash = path.lastIndexOf('/');
  return [path.slice(0, slash), path.slice(slash + 1)];
}

export function slidePaths(presentation: Part): string[] {
  return findAll(find(presentation.root, 'sldIdLst'), 'sldId').flatMap(
    (slide) => presentation.related.get(slide.getAttribute('r:id') ?? '')?.path ?? [],
  );
}
