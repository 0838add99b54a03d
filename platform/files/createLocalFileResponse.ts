/*
 * Turns a local file and an optional Range header into a status, headers and a body. The file is
 * looked up first, since its size decides what a range means; the parsed range then sets both the
 * headers and the part that is streamed. Without a Range header the whole file is sent.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { Readable } from 'node:stream';

const LOCAL_FILE_CONTENT_TYPES: Record<string, string> = {
  '.aac': 'audio/aac',
  '.avi': 'video/x-msvideo',
  '.bmp': 'image/bmp',
  '.flac': 'audio/flac',
  '.gif': 'image/gif',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.m4a': 'audio/mp4',
  '.mkv': 'video/x-matroska',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.srt': 'text/plain',
  '.svg': 'image/svg+xml',
  '.vtt': 'text/vtt',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

export function contentTypeOf(file: string): string {
  // The table's keys are in lower case, hence the conversion; a name without an extension gets the
  // general type.
  return LOCAL_FILE_CONTENT_TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
}

/** Byte positions, both included. */
export interface ByteRange {
  start: number;
  end: number;
}

/** The one range that a Range header asks for; none when it cannot be served. */
export function parseByteRange(header: string, size: number): ByteRange | undefined {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header);
  if (!match || (!match[1] && !match[2])) return undefined;
  const suffix = !match[1];
  // Without a first number, the second counts from the end: "-200" of 1000 bytes starts at 800,
  // and "-2000" is held at 0.
  const start = suffix ? Math.max(size - Number(match[2]), 0) : Number(match[1]);
  const end = suffix || !match[2] ? size - 1 : Math.min(Number(match[2]), size - 1);
  // This refuses "5-2", a start at or past the end, and "-0", whose start equals the size. In an
  // empty file the end is -1, so no range fits.
  return start <= end && start < size ? { start, end } : undefined;
}

export interface FileAnswer {
  status: number;
  headers: Record<string, string>;
  body: string | Readable;
}

/**
 * Answers a request for a local file, whole or the range that its headers (names in lower case) ask for.
 * Fails with the file system's error when nothing is there.
 */
export async function createLocalFileResponse(
  { headers: { range } }: { headers: { range?: string } },
  file: string,
): Promise<FileAnswer> {
  const facts = await stat(file);
  if (!facts.isFile()) return { status: 404, headers: {}, body: 'File not found' };
  const { size } = facts;
  const headers = {
    'Content-Type': contentTypeOf(file),
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': '*',
  };
  if (range === undefined) {
    // An empty file would need an end of -1, which createReadStream rejects. The fixed end also
    // holds the stream to Content-Length if the file grows meanwhile.
    const body = size === 0 ? '' : createReadStream(file, { end: size - 1 });
    return { status: 200, headers: { ...headers, 'Content-Length': String(size) }, body };
  }
  const wanted = parseByteRange(range, size);
  if (!wanted) {
    // The star stands in for the range and tells the client the real size.
    const refused = { ...headers, 'Content-Range': `bytes */${size}` };
    return { status: 416, headers: refused, body: 'Range Not Satisfiable' };
  }
  // Both ends count, so 2-4 is three bytes. createReadStream counts the same way and takes the
  // range as it is.
  return {
    status: 206,
    headers: {
      ...headers,
      'Content-Length': String(wanted.end - wanted.start + 1),
      'Content-Range': `bytes ${wanted.start}-${wanted.end}/${size}`,
    },
    body: createReadStream(file, wanted),
  };
}
