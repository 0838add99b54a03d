import { EventEmitter } from 'node:events';
import { type EventPayload, IPC_CHANNELS } from '../../bridge';
import { messageOf } from '../../common/errors';
import type { ReleaseInfo, UpdateInfo } from '../../common/updates';
import { app, type Release, type Updater, updater } from '../../platform/desktop';
import { sendToAllWindows } from '../requests';
import { checkVersion } from './checkVersion';

type UpdaterEvent = EventPayload<'updater:event'>;
export type ReleaseSource = Pick<Updater, 'isAvailable' | 'check' | 'download' | 'install'>;

/**
 * Brings a new release onto this machine, from the feed that the last version check named; the next start opens it.
 * Windows and listeners hear of every step.
 */
export class UpdaterService {
  private readonly events = new EventEmitter();
  private feedUrl: string | undefined;
  private downloading: Promise<void> | undefined;
  private installReady = false;

  constructor(
    private readonly source: ReleaseSource = updater,
    private readonly program: { version: string; restart(): void } = app,
  ) {}

  /** Only what this check found can be downloaded afterwards. */
  async checkVersion(): Promise<UpdateInfo | null> {
    const info = await checkVersion(this.program.version);
    this.feedUrl = info?.feedUrl || undefined;
    return info;
  }

  /** The feed's release when it is newer than the running program. */
  async checkForUpdates(): Promise<ReleaseInfo | null> {
    this.requirePackage();
    if (!this.feedUrl) await this.checkVersion();
    if (!this.feedUrl) return null;
    return this.findRelease(this.acceptFeed(this.feedUrl));
  }

  /** Resolves when the package can be installed. Does nothing when it already can. */
  async downloadUpdate(feedUrl: string | undefined): Promise<void> {
    this.requirePackage();
    if (this.installReady) return;
    const feed = this.acceptFeed(feedUrl);
    this.downloading ??= this.download(feed).finally(() => {
      this.downloading = undefined;
    });
    await this.downloading;
  }

  isInstallReady(): boolean {
    return this.installReady;
  }

  async ensureReadyToInstall(): Promise<void> {
    if (!this.installReady) throw new Error('No update has been downloaded');
  }

  /** Quits as always, with what a quit waits for, and starts the new version. */
  quitAndInstall(): void {
    this.program.restart();
  }

  on<Name extends UpdaterEvent['event']>(
    event: Name,
    listener: (payload: Extract<UpdaterEvent, { event: Name }>['payload']) => void,
  ): () => void {
    this.events.on(event, listener);
    return () => this.events.off(event, listener);
  }

  dispose(): void {
    this.events.removeAllListeners();
  }

  private async findRelease(feedUrl: string): Promise<ReleaseInfo | null> {
    const release = await this.source.check(feedUrl);
    if (!release) return null;
    this.tell({ event: 'update-available', payload: toInfo(release) });
    return toInfo(release);
  }

  private async download(feedUrl: string): Promise<void> {
    try {
      const release = await this.findRelease(feedUrl);
      if (!release) throw new Error('No update available from feed');
      await this.source.download((payload) => this.tell({ event: 'progress', payload }));
      this.tell({ event: 'update-downloaded', payload: release });
      // Whoever does not want to restart now gets it with the next start.
      await this.source.install();
      this.installReady = true;
      this.tell({ event: 'install-ready', payload: release });
    } catch (error) {
      this.tell({ event: 'error', payload: { message: messageOf(error, 'Unknown updater error') } });
      throw error;
    }
  }

  private requirePackage(): void {
    if (!this.source.isAvailable()) throw new Error('Auto-updates are only available in packaged builds');
  }

  /** A window asks for the download, but does not choose where the program comes from. */
  private acceptFeed(feedUrl: string | undefined): string {
    if (!feedUrl?.trim()) throw new Error('Update feed URL is not configured');
    if (feedUrl !== this.feedUrl || !feedUrl.startsWith('https://'))
      throw new Error('Update feed URL is not allowed');
    return feedUrl;
  }

  private tell(event: UpdaterEvent): void {
    // An emitter throws an "error" that nobody listens for.
    if (this.events.listenerCount(event.event) > 0) this.events.emit(event.event, event.payload);
    sendToAllWindows(IPC_CHANNELS.updater.onEvent, event);
  }
}

function toInfo({ version, releaseNotes, releaseDate }: Release): ReleaseInfo {
  const notes = Array.isArray(releaseNotes)
    ? releaseNotes.map(({ note }) => note).join('\n\n')
    : releaseNotes;
  return { version, releaseNotes: notes ?? '', releaseDate };
}

export const updaterService = new UpdaterService();
