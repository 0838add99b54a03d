import { join } from 'node:path';
import type { CollectMediaItem } from '../../../common/collectors';
import { renameWhenFree, writeFileAtomic } from '../../../platform/files';
import { explainFailure } from '../../requests';
import { failureText } from '../failureText';
import { type DownloadPlace, datedName, idName, uniqueFilePath } from '../files';
import { assertNotCancelled } from '../pause';
import type { JobRun } from './DownloadService';

// Two platforms leave, beside the media, a record of what was read of each post.

type Status = 'success' | 'partial' | 'failed';

/** What was read of a post's page. */
export interface PostDetails {
  /** Its counters and the like, under their names in the record. */
  stats: { statsStatus: Status; publishedAt?: string };
  media: CollectMediaItem[];
  commentsStatus: Status | 'not_requested';
  comments?: object;
  /** Why its media may be missing. */
  mediaErrors: string[];
  /** What else could not be read. */
  errors: string[];
}

export type CollectExportRecord<Post> = Post & {
  statsStatus: Status;
  commentsStatus: PostDetails['commentsStatus'];
  comments?: object;
  mediaResolved: boolean;
  media: CollectMediaItem[];
  publishedAt?: string;
  downloadStatus: Status | 'skipped';
  downloadedPaths: string[];
  errors: string[];
};

export function startRecord<Post extends object>(post: Post): CollectExportRecord<Post> {
  return {
    ...post,
    statsStatus: 'failed',
    commentsStatus: 'not_requested',
    mediaResolved: false,
    media: [],
    downloadStatus: 'skipped',
    downloadedPaths: [],
    errors: [],
  };
}

interface PostFiles {
  /** The folder of its media in a project's assets. */
  folder: string;
  id: string;
  author: string;
  title: string;
  publishedAt?: string;
  fetch(url: string, plannedPath: string, kind: 'video' | 'image'): Promise<string>;
}

/**
 * Reads a post, downloads its media and notes in the record how it went. Answers the paths; none for a post without any
 * media. Fails when nothing could be had.
 */
export async function downloadRecorded<Post extends object>(
  record: CollectExportRecord<Post>,
  run: JobRun,
  readDetails: () => Promise<PostDetails>,
  filesOf: () => PostFiles,
): Promise<string[]> {
  try {
    const { stats, media, mediaErrors, errors, ...comments } = await readDetails();
    Object.assign(record, { ...stats, ...comments, media, mediaResolved: media.length > 0 });
    record.errors.push(...mediaErrors, ...errors);
    if (media.length === 0) {
      // A page that could not be read is no post without media.
      if (mediaErrors.length > 0) throw new KnownFailure([...new Set(mediaErrors)].join('; '));
      return [];
    }
    const failures = await downloadMedia(record, run, filesOf());
    const { downloadedPaths } = record;
    if (downloadedPaths.length === 0) {
      assertNotCancelled(run.signal);
      throw new Error(failures.join('; ') || failureText('nothing'));
    }
    record.errors.push(...failures);
    record.downloadStatus = downloadedPaths.length < media.length ? 'partial' : 'success';
    return downloadedPaths;
  } catch (error) {
    record.downloadStatus = 'failed';
    if (!(error instanceof KnownFailure)) record.errors.push(explainFailure(error));
    throw error;
  }
}

/** It stands in the record already. */
class KnownFailure extends Error {}

/** Answers what went wrong. */
async function downloadMedia(
  { media, downloadedPaths }: CollectExportRecord<object>,
  { place, signal }: JobRun,
  files: PostFiles,
): Promise<string[]> {
  const failures: string[] = [];
  for (const [index, { type, url }] of media.entries()) {
    if (signal.aborted) break;
    const number = index + 1;
    const isVideo = type === 'video';
    const name = isVideo ? `${idName(files.id)}.mp4` : `${idName(files.id)}_${number}.jpg`;
    const planned = place.plan(
      join('assets', isVideo ? 'videos' : 'images', files.folder, name),
      datedName(files, `${number}.${isVideo ? 'mp4' : 'jpg'}`),
    );
    try {
      downloadedPaths.push(place.nameOf(await files.fetch(url, planned, isVideo ? 'video' : 'image')));
    } catch (error) {
      failures.push(`${type}: ${explainFailure(error)}`);
    }
  }
  return failures;
}

interface ExportFiles {
  /** Below the folder of a project. */
  folder: string;
  /** The file that lists the posts, and what its list is called in the summary. */
  list: 'notes' | 'awemes';
}

/** Writes the records, and a summary. Answers the path of that. */
export async function writeRecords(
  place: DownloadPlace,
  { folder, list }: ExportFiles,
  records: readonly CollectExportRecord<object>[],
  success: boolean,
): Promise<string> {
  const file = (name: string) => place.plan(join(folder, name), name);
  const count = (status: Status) => records.filter(({ downloadStatus }) => downloadStatus === status).length;
  const summary = {
    success,
    total: records.length,
    downloaded: count('success'),
    failed: count('failed'),
    exportPaths: { [`${list}Json`]: `${list}.json`, downloadResultJson: 'download-result.json' },
    [list]: records,
  };
  await writeKeepingOlder(file(`${list}.json`), records);
  const summaryFile = file('download-result.json');
  await writeKeepingOlder(summaryFile, summary);
  return place.nameOf(summaryFile);
}

/** An older file of that name may be the user's own, or tell of other posts: it goes on under a free one. */
async function writeKeepingOlder(file: string, value: unknown): Promise<void> {
  const free = uniqueFilePath(file);
  if (free !== file) await renameWhenFree(file, free);
  await writeFileAtomic(file, JSON.stringify(value, null, 2));
}
