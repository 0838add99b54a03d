import { isPlainObject, textOf } from '../json';

/** The tool's word for no reason at all. The bar says that anyway, in the user's language. */
const NO_REASON = '需要确认';

/** What a tool asks the user, as a text to read: its words, then what there is to choose from. */
export function formatSuspendPayloadText(payload: unknown): string {
  const { reason, message, question, versions, questions } = isPlainObject(payload) ? payload : {};
  const blocks = [reason === NO_REASON ? undefined : reason, message, question].map((text) =>
    textOf(text)?.trim(),
  );
  if (Array.isArray(versions)) {
    const labels = versions.flatMap((version) => suspendVersionLabel(version) ?? []);
    blocks.push(labels.map((label) => `- ${label}`).join('\n'));
  }
  if (Array.isArray(questions)) {
    for (const one of questions) {
      const text = textOf(one)?.trim();
      const line = text && `- ${text}`;
      // Without a message of its own the tool lists them in one.
      if (line && !textOf(message)?.split('\n').includes(line)) blocks.push(line);
    }
  }
  return blocks.filter(Boolean).join('\n\n') || JSON.stringify(payload, undefined, 2);
}

function suspendVersionLabel(version: unknown): string | undefined {
  if (typeof version === 'string') return version.trim() || undefined;
  const { id, label } = isPlainObject(version) ? version : {};
  if (!textOf(id)) return undefined;
  return textOf(label) && label !== id ? `${id} — ${label}` : String(id);
}
