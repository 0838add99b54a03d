import type { IpcResult } from '../../../bridge';
import { fitForWindows, toLocalPath } from '../../../common/paths';

export type DownloadResult =
  { status: 'saved'; path: string } | { status: 'cancelled' } | { status: 'error'; error: string };

/** Copies a media file of this computer into a folder the user picks; the address may be a stored one. */
export async function downloadResultMedia(address: string): Promise<DownloadResult> {
  const path = localPathOf(address.trim());
  if (!path) return { status: 'error', error: 'Unable to resolve media file path' };
  return toResult(await appBridge.file.save({ path, sourcePath: path, promptForDirectory: true }));
}

/** Writes a text into a folder the user picks; what lies there is kept. */
export async function downloadResultText(text: string, fileName = ''): Promise<DownloadResult> {
  if (text.trim() === '') return { status: 'error', error: 'Nothing to download' };
  const path = safeDownloadFileName(fileName);
  return toResult(await appBridge.file.save({ path, content: text, promptForDirectory: true }));
}

export function safeDownloadFileName(fileName: string, fallback = 'result.md'): string {
  const last = fileName.trim().split(/[/\\]/).filter(Boolean).at(-1) ?? '';
  return fitForWindows(last.replace(/[<>:"|?*\u0000-\u001f]/g, '-').trim()) || fallback;
}

function localPathOf(address: string): string | undefined {
  return /^(file:\/\/|asset:\/\/|\/|[a-z]:[/\\])/i.test(address) ? toLocalPath(address) : undefined;
}

function toResult(answer: IpcResult<{ path: string }>): DownloadResult {
  if (answer.success) return { status: 'saved', path: answer.data.path };
  const error = answer.error || 'Download failed';
  // Closing the dialog is no failure.
  return /cancell?ed/i.test(error) ? { status: 'cancelled' } : { status: 'error', error };
}
