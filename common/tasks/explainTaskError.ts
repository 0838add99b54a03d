import type { Translate } from '../text';
import type { MediaTaskItem } from './MediaTaskItem';

/** The few texts of an error that also say how a task has ended, with the words for the user. */
const ENDS: Readonly<Record<string, string>> = {
  'Task timed out': 'mediaTasks.ends.timedOut',
  'Video generation timed out': 'mediaTasks.ends.timedOut',
  Aborted: 'mediaTasks.ends.cancelled',
  Cancelled: 'mediaTasks.ends.cancelled',
  'Cancelled after its order': 'mediaTasks.ends.cancelledLate',
  'Task failed': 'mediaTasks.ends.failed',
  'Generation failed': 'mediaTasks.ends.failed',
};

/** How the gateway's client begins what it says of a refusal, and the service's own reason. */
const REFUSAL = /^[\w :-]+ \(HTTP (\d{3})\)(?:: (.*))?$/s;
/** Of a service that gives no reason. */
const FAILURE = /^[\w ]+ generation failed$/;
/** Begins the error of speech whose voice the user's own gateway does not have; the service's words follow. */
export const VOICES_MISSING = 'Please enter the voices of your service in Settings';
const NO_VOICE = new RegExp(`${VOICES_MISSING}: (.*)`, 's');
const NO_MODEL = /^Please configure a [\w ]+ model in Settings/;

/** What a list says under the name of a task: why it has failed, or waits, or that another gateway has paid for it. */
export function noteOfTask(
  { error, ownGatewayPaid }: Pick<MediaTaskItem, 'error' | 'ownGatewayPaid'>,
  translate: Translate,
): string | undefined {
  if (error) return explainTaskError(error, translate);
  return ownGatewayPaid && translate('failures.ownGatewayPays');
}

/** What the renderer has said on its way to a failure; the reason follows. */
const RENDER =
  /^zeravurarus render failed with exit code \d+\s*(?:(?:Prepare the film|Render frame .*|Encode film)\s+)*/;

/** Whether somebody has ended the task: that is no failure. */
export const isCancelError = (error: string | undefined) =>
  error !== undefined && Object.hasOwn(ENDS, error) && ENDS[error] === ENDS.Cancelled;

/** The error of a task in the user's language. What a service has said of itself stays in its own words. */
export function explainTaskError(error: string, translate: Translate): string {
  const end = Object.hasOwn(ENDS, error) ? ENDS[error] : undefined;
  if (end) return translate(end);
  if (FAILURE.test(error)) return translate('mediaTasks.ends.failed');
  if (RENDER.test(error)) return error.replace(RENDER, '').trim() || translate('mediaTasks.ends.failed');
  if (NO_MODEL.test(error)) return translate('mediaTasks.ends.noModel');
  const [, refusal] = NO_VOICE.exec(error) ?? [];
  if (refusal) return translate('mediaTasks.ends.noVoice', { reason: REFUSAL.exec(refusal)?.[2] ?? refusal });
  const [, status, reason] = REFUSAL.exec(error) ?? [];
  if (!status) return error;
  const key = reason ? 'refused' : status.startsWith('5') ? 'broken' : 'refusedSilently';
  return translate(`mediaTasks.ends.${key}`, { status, reason: reason ?? '' });
}
