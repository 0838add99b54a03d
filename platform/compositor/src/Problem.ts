/** A failure that the user can understand: its message is one plain sentence, shown as it is. */
export class Problem extends Error {
  constructor(
    message: string,
    readonly exitCode = 1,
  ) {
    super(message);
  }
}

export function messageOf(error: unknown): string {
  if ((error as NodeJS.ErrnoException)?.code === 'ENOSPC') return 'the disk is full';
  return error instanceof Error ? error.message : String(error);
}
