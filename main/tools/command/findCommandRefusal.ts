const words = (list: string) => list.split(' ');

const DENIED_COMMANDS = new Set([
  ...words('rm sudo su mkfs dd shred chmod chown shutdown reboot halt poweroff init systemctl'),
  ...words('curl wget nc ncat socat ssh scp sftp'),
  // These start any other program, and so would lift every refusal above.
  ...words('sh bash dash ash zsh ksh mksh fish csh tcsh busybox cmd powershell pwsh'),
  ...words('env xargs nohup nice ionice timeout time setsid stdbuf watch parallel script command exec eval'),
  ...words('doas pkexec runuser chroot unshare nsenter systemd-run flock taskset'),
]);

const BLOCKED_PATTERNS = [
  'rm -rf /',
  'rm -rf /*',
  'rm -rf ~',
  '> /dev/sd',
  '> /dev/hd',
  ':(){:|:&};:',
  'forkbomb',
];

/** Why a command must not run; nothing for one that may. A program counts by its file name. */
export function findCommandRefusal(program: string, args: string[]): string | undefined {
  const name = program
    .trim()
    .toLowerCase()
    .replace(/^.*[/\\]/, '')
    .replace(/\.(?:exe|com|cmd|bat)$/, '');
  if (DENIED_COMMANDS.has(name)) return `Command '${name}' is not allowed for security reasons`;
  const line = [name, ...args].join(' ').toLowerCase();
  const pattern = BLOCKED_PATTERNS.find((blocked) => line.includes(blocked));
  return pattern && `Command contains blocked pattern: ${pattern}`;
}
