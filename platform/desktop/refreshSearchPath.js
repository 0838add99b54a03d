// Plain JavaScript: the set-up calls it too, before anything is installed.
import { spawnSync } from 'node:child_process';
import { delimiter } from 'node:path';

/**
 * Prints the machine's path, then the user's, one per line; UTF-8 matches the decoding below.
 */
const SCRIPT = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
'Machine', 'User' | ForEach-Object { [Environment]::GetEnvironmentVariable('Path', $_) }`;

export function refreshSearchPath() {
  if (process.platform !== 'win32') return;
  const args = ['-NoProfile', '-NonInteractive', '-Command', SCRIPT];
  const { stdout } = spawnSync('powershell.exe', args, { encoding: 'utf8', windowsHide: true });
  // The present path comes first and keeps its order: `A;B` with `B;C` and `D` gives `A;B;C;D`.
  // Without output from PowerShell only the present folders remain.
  const folders = [process.env.PATH, ...(stdout ?? '').split('\r\n')].flatMap((path) =>
    path?.split(delimiter),
  );
  process.env.PATH = [...new Set(folders)].filter(Boolean).join(delimiter);
}
