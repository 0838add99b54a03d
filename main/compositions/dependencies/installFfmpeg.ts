/*
 * Installs FFmpeg through brew, winget or apt and reports the progress read from the output. First
 * an installer is chosen by probing what works on this system; the result is either a command to
 * run or advice for the user, and advice ends the matter without starting anything. Otherwise the
 * command runs as a child process whose events settle the answer. Failures are answered as text,
 * already worded for the user.
 */
import { execFile, spawn } from 'node:child_process';
import { promisify } from 'node:util';
import type { DependencyInstallProgress } from '../../../bridge/events/compositions';
import type { InstallAnswer } from '../../../bridge/requests/dependencies';
import { succeeds } from '../../../common/errors';
import { refreshSearchPath } from '../../../platform/desktop';
import { translateMain } from '../../requests';
import { joinSearchPath } from '../commandLine/commandLine';

const FFMPEG_INSTALL_TIMEOUT_MS = 300_000;
const FFMPEG_PAGE = 'https://ffmpeg.org/download.html';
const APT = ['apt-get update', 'apt-get install -y ffmpeg'];

/**
 * Rejects when a program is missing or exits with an error, which the probe below turns into a
 * plain no.
 */
const run = promisify(execFile);
/** Also where a program that was started from the desktop does not look by itself. */
const works = (program: string, ...args: string[]) =>
  succeeds(run(program, args, { env: { ...process.env, PATH: joinSearchPath() } }));
const say = (key: string, values?: Record<string, string>) =>
  translateMain(`onboarding.installFfmpeg.${key}`, values);
const byHand = (manager: string): Installer => ({ advice: say('byHand', { manager, page: FFMPEG_PAGE }) });

type Report = (progress: DependencyInstallProgress) => void;

/** Installs FFmpeg with the system's package manager. Never throws. */
export async function installFfmpeg(report: Report): Promise<InstallAnswer> {
  const installer = await chooseInstaller();
  if ('advice' in installer) return { success: false, error: installer.advice };
  const { greeting, command, args } = installer;
  // Remembers the last phase told, so that a stream of download lines reports it only once.
  let phase: DependencyInstallProgress['phase'] = 'connecting';
  const tell = (next: typeof phase, message: string) => {
    phase = next;
    report({ tool: 'ffmpeg', phase, message });
  };
  tell(phase, greeting);

  const env = { ...process.env, PATH: joinSearchPath(), DEBIAN_FRONTEND: 'noninteractive' };
  // Input is closed, so a question from the installer cannot be answered. After 300,000 ms, five
  // minutes, Node ends the child with SIGTERM.
  const child = spawn(command, args, {
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    timeout: FFMPEG_INSTALL_TIMEOUT_MS,
    windowsHide: true,
  });
  // Decoding on the stream keeps a character whole when its bytes arrive in two chunks.
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    console.log('[FFmpeg stdout]', text);
    // Tested first, so a chunk that mentions both downloading and installing counts as
    // downloading.
    if (/[Dd]ownload/.test(text)) {
      if (phase !== 'downloading') tell('downloading', '正在下载 FFmpeg...');
    } else if (/[Ii]nstalling/.test(text)) {
      if (phase !== 'installing') tell('installing', '正在安装 FFmpeg...');
    } else if (/already installed|up to date/.test(text)) tell('finishing', 'FFmpeg 已安装，正在验证...');
  });
  // Reading this stream also keeps its pipe from filling up and blocking the child.
  child.stderr.setEncoding('utf8').on('data', (text: string) => console.log('[FFmpeg stderr]', text));
  // Several of these events can follow one another; the first to settle the promise decides.
  return new Promise((resolve) => {
    const fail = (error: string) => resolve({ success: false, error });
    child.once('error', ({ message }) => fail(message));
    // One that was stopped for taking too long may leave children behind, which keep its output open.
    child.once('exit', (_, signal) => signal && fail(say('ended', { code: signal })));
    // Comes after the output has ended, so no late line can set the phase back once the end is
    // told.
    child.once('close', (code) => {
      if (code !== 0) return fail(say('ended', { code: String(code) }));
      refreshSearchPath();
      tell('finishing', 'FFmpeg 安装完成！');
      resolve({ success: true });
    });
  });
}

type Installer = { greeting: string; command: string; args: string[] } | { advice: string };

async function chooseInstaller(): Promise<Installer> {
  switch (process.platform) {
    case 'darwin':
      if (!(await works('brew', '--version'))) return byHand('Homebrew');
      return { greeting: '正在检测 Homebrew...', command: '/bin/bash', args: ['-c', 'brew install ffmpeg'] };
    case 'win32': {
      if (!(await works('winget', '--version'))) return byHand('winget');
      // Agrees in advance to what winget would otherwise ask.
      const agreed = ['--accept-package-agreements', '--accept-source-agreements'];
      return {
        greeting: '正在连接 winget...',
        command: 'winget',
        args: ['install', 'Gyan.FFmpeg', ...agreed],
      };
    }
    default:
      return chooseApt();
  }
}

/** There is no terminal here in which a password could be typed, so the user gets the command to type instead. */
async function chooseApt(): Promise<Installer> {
  if (!(await works('apt-get', '--version'))) return { advice: say('bySystem') };
  // Where there is no getuid, the user does not count as root.
  const isRoot = process.getuid?.() === 0;
  // With -n sudo fails at once instead of asking for a password.
  if (!isRoot && !(await works('sudo', '-n', 'true'))) {
    return { advice: say('inTerminal', { command: APT.map((line) => `sudo ${line}`).join(' && ') }) };
  }
  // Each command needs its own sudo, which does not reach past the '&&': 'sudo -n apt-get update
  // && sudo -n apt-get install -y ffmpeg'.
  const lines = APT.map((line) => (isRoot ? line : `sudo -n ${line}`));
  return { greeting: '正在更新 apt...', command: '/bin/bash', args: ['-c', lines.join(' && ')] };
}
