import { readlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { type Browser, launch } from 'puppeteer-core';
import { endOfRun, endsWithUs, isTemporary, mustBeRunning, startsWithUs } from '../running';
import type { PageAddress } from './Engine';

export interface LaunchOptions {
  program: string;
  scratch: string;
  arguments?: string[];
  /** The only address that the browser can reach; it reaches none when left out. */
  allowed?: PageAddress;
}

let profiles = 0;

export async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  mustBeRunning();
  const host = options.allowed ? new URL(options.allowed.origin).host : 'localhost:9';
  const profile = join(options.scratch, `browser-${++profiles}`);
  const start = launch({
    executablePath: options.program,
    headless: 'shell',
    // The browser ends when its pipe closes, so it cannot outlive this program.
    pipe: true,
    defaultViewport: null,
    userDataDir: profile,
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    timeout: 20_000,
    // Until it has started, nobody else can end it.
    signal: endOfRun,
    args: [
      // Every request but those to our own server goes to a proxy that refuses it: our own server again.
      `--proxy-server=http://${host}`,
      `--proxy-bypass-list=<-loopback>;${host}`,
      '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
      '--force-color-profile=srgb',
      '--hide-scrollbars',
      '--font-render-hinting=none',
      '--disable-lcd-text',
      '--mute-audio',
      '--disk-cache-size=1',
      // Started by an administrator on Windows, it would end and start anew without those rights, and without the pipe.
      '--do-not-de-elevate',
      // Root in a container has no sandbox to start. Everybody else keeps it.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...(options.arguments ?? []),
    ],
  });
  const browser = await startsWithUs(start.finally(() => noteSocket(profile)));
  const child = browser.process();
  if (child) endsWithUs(child);
  return browser;
}

/** An ordinary browser also has a socket in a folder outside its profile. Ended by force, it leaves that behind. */
function noteSocket(profile: string): void {
  try {
    const folder = dirname(readlinkSync(join(profile, 'SingletonSocket')));
    if (dirname(folder) === tmpdir()) isTemporary(folder);
  } catch {
    // This browser has none.
  }
}
