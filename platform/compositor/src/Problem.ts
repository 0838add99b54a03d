/** A failure that the user can understand: its message is one plain sentence, shown as it is. */
export class Problem extends Error {
  constructor(
    message: string,
    readonly exitCode = 1,
  ) {
    super(message);
  }
}

/** The first line of an error: those of other programs go on with details. */
export function messageOf(error: unknown): string {
  if ((error as NodeJS.ErrnoException)?.code === 'ENOSPC') return 'the disk is full';
  const message = error instanceof Error ? error.message : String(error);
  if (/Target closed|Connection closed/.test(message)) return 'the browser ended';
  return message.split('\n')[0] ?? '';
}

/** For `catch`: fails with `what`, a colon and the reason. A failure that can be understood stays as it is. */
export function failWith(what: string): (error: unknown) => never {
  return (error) => {
    throw error instanceof Problem ? error : new Problem(`${what}: ${messageOf(error)}`);
  };
}
