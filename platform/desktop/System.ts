import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, statSync } from 'node:fs';
import { dirname, normalize } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';

/** Hands things over to the operating system. */
export interface System {
  /** Opens http, https and mailto addresses with the system's program for them; refuses any other. */
  openExternal(address: string): Promise<void>;
  /** Opens a file or folder with the system's program for it. Fails with the system's words. */
  openPath(path: string): Promise<void>;
  /** Shows a file in the system's file manager. */
  showInFolder(path: string): Promise<void>;
}

const SAFE_PROTOCOLS = ['http:', 'https:', 'mailto:'];

const run = promisify(execFile);

export const system: System = {
  async openExternal(address) {
    const { protocol, href } = new URL(address);
    if (!SAFE_PROTOCOLS.includes(protocol))
      throw new Error(`Addresses of the kind "${protocol}" are not opened`);
    await open(href);
  },

  async openPath(path) {
    if (!existsSync(path)) throw new Error(`There is no file or folder "${path}"`);
    if (process.platform === 'win32') await startExplorer(`"${normalize(path)}"`);
    else await open(path);
  },

  async showInFolder(path) {
    if (!existsSync(path)) throw new Error(`There is no file or folder "${path}"`);
    if (process.platform === 'darwin') {
      await run('open', ['-R', path]);
    } else if (process.platform === 'win32') {
      await startExplorer(`/select,"${normalize(path)}"`);
    } else {
      await showWithFileManager(path).catch(() => open(statSync(path).isDirectory() ? path : dirname(path)));
    }
  },
};

/** The file manager of Windows reads its command line in its own way, knows no "/" in paths, and always reports a failure. */
async function startExplorer(commandLine: string): Promise<void> {
  const explorer = spawn('explorer.exe', [commandLine], { windowsVerbatimArguments: true, stdio: 'ignore' });
  await once(explorer, 'spawn');
  explorer.unref();
}

/** Starts the system's program for an address or path, without a shell in between. */
async function open(target: string): Promise<void> {
  if (process.platform === 'darwin') await start('open', [target]);
  else if (process.platform === 'win32') await start('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
  else await start('xdg-open', [target]).catch(() => start('gio', ['open', target]));
}

/**
 * Some openers stay as long as the program they start, so one that has not failed within a moment has done
 * its work.
 */
function start(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    child.on('error', (error: NodeJS.ErrnoException) => {
      reject(error.code === 'ENOENT' ? new Error(`"${program}" is missing on this system`) : error);
    });
    child.on('exit', (code) => {
      if (code) reject(new Error(`${program} could not open "${args.at(-1)}" (exit code ${code})`));
      else resolve();
    });
    setTimeout(resolve, 2000).unref();
    child.unref();
  });
}

async function showWithFileManager(path: string): Promise<void> {
  const place = ['--dest', 'org.freedesktop.FileManager1', '--object-path', '/org/freedesktop/FileManager1'];
  const method = ['--method', 'org.freedesktop.FileManager1.ShowItems'];
  // The address is percent-encoded, so it cannot end the quoted text.
  const address = pathToFileURL(path).href.replaceAll("'", '%27');
  await run('gdbus', ['call', '--session', ...place, ...method, `['${address}']`, ''], { timeout: 5000 });
}
