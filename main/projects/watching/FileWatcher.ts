import { relative } from 'node:path';
import { type FSWatcher, watch } from 'chokidar';
import picomatch from 'picomatch';
import type { Events, FileWatcherScope } from '../../../bridge';
import { baseNameOf, toSlashes } from '../../../common/paths';
import { MediaFolders } from './MediaFolders';

/** Never reported: version control, packages, caches, editors' leavings, render work, and media one by one. */
const WATCHER_IGNORED_GLOBS = [
  '**/.git/**',
  '**/.svn/**',
  '**/.hg/**',
  '**/node_modules/**',
  '**/.venv/**',
  '**/venv/**',
  '**/__pycache__/**',
  '**/.npm/**',
  '**/.yarn/**',
  '**/.bun/**',
  '**/.pnpm-store/**',
  '**/.idea/**',
  '**/.vscode/**',
  '**/.vs/**',
  '**/*.swp',
  '**/*.swo',
  '**/*~',
  '**/.drafts/**',
  '**/.thumbnails/**',
  '**/.talk/**',
  '**/.DS_Store',
  '**/Thumbs.db',
  '**/.AppleDouble',
  '**/.LSOverride',
  '**/assets/*',
  '**/assets/*/**',
  '**/.zeravurarus/**',
  '**/episodes/.*', // just being made or deleted: some systems move no folder that is watched
  '**/exports/*/**',
  '**/renders/**',
  '**/dist/**',
  '**/build/**',
  '**/.next/**',
  '**/*.tmp',
  '**/*.temp',
  '**/*.lock',
  '**/.fusebox/**',
  '**/.parcel-cache/**',
];
const isIgnored = picomatch(WATCHER_IGNORED_GLOBS, { dot: true });
const isIgnoredMedia = picomatch(['**/.*', '**/.*/**', '**/*.{tmp,temp,lock}', '**/*~'], { dot: true });

/**
 * A film rendered as pictures is a folder under the film's name. Were it watched, the film that takes its place at one
 * stroke would go unnoticed, and every later one.
 */
const isFilmName = picomatch('**/exports/final.*');

const DEBOUNCE_MS = 300;
/** A picture that was made again should not show its old face first. */
const MEDIA_DEBOUNCE_MS = 30;
const DEPTH = 8;

interface Watched {
  projectId: string;
  root: string;
  watcher: FSWatcher;
  folders: MediaFolders;
  begun: Promise<void>;
  /** The folder was moved away; one that comes back is watched anew. */
  isGone?: boolean;
  timer?: NodeJS.Timeout;
  pending: Set<FileWatcherScope>;
  mediaTimer?: NodeJS.Timeout;
  media: Record<string, number>;
}

/** Tells the windows which areas of the open project changed on disk. One project at a time is watched. */
export class FileWatcher {
  private watched: Watched | undefined;
  private readonly suppressedUntil = new Map<string, number>();

  constructor(private readonly notify: (notice: Events['file:watcher:changed']) => void) {}

  /** Resolves when the first look at all files is over; never, when it is stopped before. */
  startWatching(projectId: string, root: string): Promise<void> {
    // Opened once more, a project is watched on: a new start would miss what is just being written.
    const { watched: known } = this;
    if (known?.projectId === projectId && known.root === root && !known.isGone) return known.begun;
    this.stopAll();
    let firstLook: number | undefined = Date.now();
    const watcher = watch(root, {
      depth: DEPTH,
      // Links may lead back up, and out of the project.
      followSymlinks: false,
      awaitWriteFinish: { stabilityThreshold: 200, pollInterval: 100 },
      // Relative to the project: a projects folder may itself lie below a folder named "build".
      ignored: (path, facts) => {
        const inProject = toSlashes(relative(root, path));
        return isIgnored(inProject) || (!!facts?.isDirectory() && isFilmName(inProject));
      },
    });
    const begun = new Promise<void>((done) => {
      watcher.on('ready', () => {
        firstLook = undefined;
        done();
      });
    });
    const folders = new MediaFolders((path, version) =>
      this.mediaWritten(watched, toSlashes(relative(root, path)), version),
    );
    const watched: Watched = { projectId, root, watcher, folders, begun, pending: new Set(), media: {} };
    this.watched = watched;
    watcher
      .on('all', (event, path, facts) => {
        if (event === 'addDir' && baseNameOf(toSlashes(path)) === 'assets') void folders.add(path);
        // The first look reports every file. Only what was written since it began is news.
        if (firstLook && event.startsWith('add') && !(facts && Math.floor(facts.ctimeMs) > firstLook)) return;
        const scopes = event.endsWith('Dir') ? ['tree' as const] : scopesOf(toSlashes(relative(root, path)));
        if (path !== root) this.changed(watched, scopes);
        else if (event === 'unlinkDir') watched.isGone = true;
      })
      .on('error', (error) => console.error(`[FileWatcher] Error for project ${projectId}:`, error));
    return begun;
  }

  isWatching(projectId: string): boolean {
    return this.watched?.projectId === projectId;
  }

  stopWatching(projectId: string): void {
    if (this.watched?.projectId === projectId) this.stopAll();
  }

  stopAll(): void {
    const { watched } = this;
    this.watched = undefined;
    this.suppressedUntil.clear();
    clearTimeout(watched?.timer);
    clearTimeout(watched?.mediaTimer);
    watched?.folders.close();
    watched?.watcher.close().catch(() => undefined);
  }

  /** Drops the given scopes for a while: a window needs no notice of what it saves itself. */
  suppressChange(projectId: string, milliseconds = 500, scopes: FileWatcherScope[] = ['canvas']): void {
    if (this.watched?.projectId !== projectId) return;
    for (const scope of scopes) this.suppressedUntil.set(scope, Date.now() + milliseconds);
  }

  private mediaWritten(watched: Watched, path: string, version: number): void {
    if (watched !== this.watched || isIgnoredMedia(path)) return;
    watched.media[path] = version;
    watched.mediaTimer ??= setTimeout(() => {
      const { projectId, media } = watched;
      watched.mediaTimer = undefined;
      watched.media = {};
      this.notify({ projectId, scopes: ['media'], media });
    }, MEDIA_DEBOUNCE_MS);
  }

  private changed(watched: Watched, scopes: FileWatcherScope[]): void {
    if (watched !== this.watched) return;
    const now = Date.now();
    const heard = scopes.filter((scope) => (this.suppressedUntil.get(scope) ?? 0) <= now);
    if (heard.length === 0) return;
    for (const scope of heard) watched.pending.add(scope);
    clearTimeout(watched.timer);
    watched.timer = setTimeout(() => {
      this.notify({ projectId: watched.projectId, scopes: [...watched.pending] });
      watched.pending.clear();
    }, DEBOUNCE_MS);
  }
}

/** The areas a changed file belongs to, by its path in the project. An episode has the same areas. */
export function scopesOf(pathInProject: string): FileWatcherScope[] {
  const path = pathInProject.replace(/^episodes\/[^/]+\//, '');
  const name = baseNameOf(path);
  const isMarkdown = name.endsWith('.md');
  const scopes: FileWatcherScope[] = ['tree'];
  if (pathInProject === 'project.json') scopes.unshift('project');
  else if (name === 'canvas.json') scopes.unshift('canvas');
  else if (path === 'exports' || path.startsWith('exports/')) scopes.unshift('exports');
  else if (/^(characters|locations)\//.test(path)) scopes.unshift('cast');
  else if (isMarkdown && !path.includes('/')) scopes.unshift('pipeline');
  if (isMarkdown || name === 'visual-spec.json' || name === 'vudezi-brief.json') scopes.push('documents');
  return scopes;
}
