/** The few texts of an error that also say how a task has ended, with the words for the user. */
const ENDS: Readonly<Record<string, string>> = {
  'Task timed out': 'mediaTasks.ends.timedOut',
  'Video generation timed out': 'mediaTasks.ends.timedOut',
  Aborted: 'mediaTasks.ends.cancelled',
  Cancelled: 'mediaTasks.ends.cancelled',
  'Task failed': 'mediaTasks.ends.failed',
  'Generation failed': 'mediaTasks.ends.failed',
};

/** The error of a task in the user's language. */
export function explainTaskError(error: string, translate: (key: string) => string): string {
  const end = Object.hasOwn(ENDS, error) ? ENDS[error] : undefined;
  return end ? translate(end) : error;
}
