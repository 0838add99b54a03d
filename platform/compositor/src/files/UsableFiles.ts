import { resolveAddress } from '../composition/resolveAddress';
import { gsapFile } from '../composition/servedPage';
import type { Workspace } from '../composition/Workspace';
import { Problem } from '../Problem';
import { type MediaFacts, probeMedia } from '../probeMedia';
import { isCutOff } from './isCutOff';
import type { NamedFiles } from './NamedFiles';

export interface MediaFile {
  file: string;
  facts: MediaFacts;
}

/**
 * What a film takes from other files. One check for lint and render: each fails with the reason why a file is no use.
 * Whether a picture can be shown only the browser knows, which both ask later.
 */
export class UsableFiles {
  private readonly known = new Map<string, Promise<MediaFile>>();

  constructor(
    private readonly workspace: Workspace,
    private readonly files: NamedFiles,
    private readonly gsapFiles: ReadonlySet<string>,
  ) {}

  /** A sound or a video. */
  media(address: string): Promise<MediaFile> {
    const facts = this.known.get(address) ?? this.readMedia(address);
    this.known.set(address, facts);
    return facts;
  }

  private async readMedia(address: string): Promise<MediaFile> {
    const file = await this.files.file(address);
    const facts = await probeMedia(file).catch((error) => {
      throw error instanceof Problem ? error : new Error('it is damaged or no media file');
    });
    if (!facts.video && !facts.audio) throw new Error('it holds neither pictures nor sound');
    if (await isCutOff(file)) throw new Error('it is cut off: get the whole file');
    return { file, facts };
  }

  /** Whether there is a picture or script. */
  async pictureOrScript(address: string): Promise<void> {
    const isCarried = gsapFile(address, this.gsapFiles) !== undefined;
    if (isCarried || resolveAddress(this.workspace, address).kind === 'inline') return;
    await this.files.file(address);
  }
}
