/*
 * Makes Markdown out of whatever payload a tool suspended with: the sentences first, then versions
 * and questions as list items. Empty pieces are dropped, and a payload that yields no text is
 * shown as indented JSON, so the user does not face an empty question.
 */
import { isPlainObject, textOf } from '../../../common/json';

/** What a tool asks the user, as a text to read: its words, then what there is to choose from. */
export function formatSuspendPayloadText(payload: unknown): string {
  const { reason, message, question, versions, questions } = isPlainObject(payload) ? payload : {};
  const blocks = [reason, message, question].map((text) => textOf(text)?.trim());
  if (Array.isArray(versions)) {
    // flatMap drops the versions without a label, as an empty list adds nothing.
    const labels = versions.flatMap((version) => suspendVersionLabel(version) ?? []);
    blocks.push(labels.map((label) => `- ${label}`).join('\n'));
  }
  if (Array.isArray(questions)) {
    for (const one of questions) {
      const text = textOf(one)?.trim();
      blocks.push(text && `- ${text}`);
    }
  }
  return blocks.filter(Boolean).join('\n\n') || JSON.stringify(payload, undefined, 2);
}

function suspendVersionLabel(version: unknown): string | undefined {
  if (typeof version === 'string') return version.trim() || undefined;
  const { id, label } = isPlainObject(version) ? version : {};
  if (!textOf(id)) return undefined;
  // An id b with the label Short gives “b — Short”; a label equal to the id is not repeated.
  return textOf(label) && label !== id ? `${id} — ${label}` : String(id);
}
