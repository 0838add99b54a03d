/*
 * Turns a PDF or PPTX into one text with numbered pages: a process of its own reads the file, and
 * its pages are checked and joined here. The checksum is of that joined text, not of the file's
 * bytes as in readTextFile.
 */
import { extname } from 'node:path';
import { runProcess } from '../../../platform/workers';
import { sha256Of } from '../proofs';
import { LARGEST_FILE } from './readTextFile';

const READING_MS = 60_000;
const READING = {
  script: new URL('./readDocument.worker.ts', import.meta.url),
  timeLimitMs: READING_MS,
  texts: {
    failed: '无法读取文档',
    timedOut: `${READING_MS / 1000} 秒内没有读完`,
    exited: '读取文档的进程已退出',
  },
};

/**
 * An old .ppt counts too, so that readDocument can refuse it with advice.
 */
export function isDocument(path: string): boolean {
  return ['.pdf', '.pptx', '.ppt'].includes(extname(path).toLowerCase());
}

/** What a PDF or a deck says, page by page. Throws where there is nothing to read, and says how the user can help. */
export async function readDocument(
  file: string,
  shownPath: string,
  signal?: AbortSignal,
): Promise<{ text: string; sha256: string }> {
  if (/\.ppt$/i.test(file)) {
    throw new Error(`${shownPath} 是旧的 PPT 格式，读不了。请用户把文字粘贴过来，或另存为 PPTX。`);
  }
  const pages = await runProcess<string[]>(READING, { file }, signal);
  // True of an empty list as well: a deck without slides ends here.
  if (pages.every((page) => !page.trim())) {
    throw new Error(`${shownPath} 里只有图像，没有文字。请用户把文字粘贴过来。`);
  }
  const text = pages.map((page, at) => `--- ${at + 1} ---\n${page.trim()}`).join('\n\n');
  // Bytes, page marks included: 1,000 Chinese characters take about 3,000.
  const size = Buffer.byteLength(text);
  if (size > LARGEST_FILE) {
    throw new Error(`${shownPath} 的文字过多（${size} bytes，限制 ${LARGEST_FILE} bytes）。`);
  }
  return { text, sha256: sha256Of(text) };
}
