import { createHash } from 'node:crypto';
import { basename, extname, join, relative } from 'node:path';
import { downloadPublic } from '../../../network';
import { findInWorkspace, resolveAddress } from '../composition/resolveAddress';
import { OWN } from '../composition/servedPage';
import type { Workspace } from '../composition/Workspace';
import { messageOf } from '../Problem';

/** The files that a page names from outside its workspace: only these can be had, and each by its number. */
export class NamedFiles {
  private readonly addresses: string[] = [];
  private readonly downloads = new Map<string, Promise<string>>();

  constructor(
    private readonly workspace: Workspace,
    private readonly scratch: string,
    /** Ends downloads. */
    private readonly signal?: AbortSignal,
  ) {}

  /** The address under which the server hands out what the page names; undefined when the page's own will do. */
  served(address: string): string | undefined {
    const place = resolveAddress(this.workspace, address);
    if (place.kind === 'inline' || place.kind === 'missing') return undefined;
    if (place.kind === 'file' && this.isInSite(address) && this.hasPlainName(place.file)) return undefined;
    let number = this.addresses.indexOf(address);
    if (number < 0) number = this.addresses.push(address) - 1;
    // The name at the end is for the page, which may have to tell of the file.
    const name = encodeURIComponent(
      basename(place.kind === 'file' ? place.file : address.replace(/[?#].*$/s, '')),
    );
    // Styles hold the address in single quotes.
    return `${OWN}/file/${number}/${name.replaceAll("'", '%27')}`;
  }

  /** Whether the address is a path that the server answers as it stands. What a style sheet names is found from there. */
  private isInSite(address: string): boolean {
    const path = address.trim().replace(/[?#].*$/s, '');
    if (/^([a-z][a-z0-9+.-]*:|\/\/|\\)/i.test(path)) return false;
    return !path.startsWith('/') || findInWorkspace(this.workspace, path) !== undefined;
  }

  /** Whether a browser asks for the file by its name: to it a name ends at "?" and "#", and "%" begins a code. */
  private hasPlainName(file: string): boolean {
    return !/[%?#]/.test(relative(this.workspace.root, file));
  }

  numbered(number: number): Promise<string> | undefined {
    const address = this.addresses[number];
    return address === undefined ? undefined : this.file(address);
  }

  /** The file on this machine, fetched once when it lies on the web. Fails with the reason why there is none. */
  async file(address: string): Promise<string> {
    const place = resolveAddress(this.workspace, address);
    switch (place.kind) {
      case 'file':
        return place.file;
      case 'remote':
        return this.download(place.url);
      case 'inline':
        return this.download(address);
      case 'missing':
        throw new Error(place.reason);
    }
  }

  private download(url: string): Promise<string> {
    const known = this.downloads.get(url);
    if (known) return known;
    const name = createHash('sha256').update(url).digest('hex').slice(0, 16);
    const file = join(this.scratch, name + extname(new URL(url).pathname));
    const download = downloadPublic(url, file, this.signal).then(
      () => file,
      (error) => {
        throw new Error(`it could not be fetched: ${messageOf(error)}`);
      },
    );
    this.downloads.set(url, download);
    return download;
  }
}
