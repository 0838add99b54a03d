const LEFT_OUT = '[left out]';

/** Also within the JSON text of another value, where slashes are escaped. */
const MEDIA_HEAD = /data:(?:image|audio|video)\\{0,2}\/[\w.+-]+(?:;[\w.=+-]+)*;base64,/gi;
const MEDIA_END = /[^\w+/=%\\-]|\\(?!\\?\/)/g;
/** Smaller ones, such as the icons of a page, stay: an agent may have to write the page again. */
const SMALLEST_LEFT_OUT = 1_000;

/** The text without the data of pictures and sound that are embedded in it, as in Markdown. */
export function withoutMedia(text: string): string {
  let kept = '';
  let from = 0;
  // One expression for the whole would run out of stack at a few megabytes.
  for (const { index, 0: head } of text.matchAll(MEDIA_HEAD)) {
    const start = index + head.length;
    MEDIA_END.lastIndex = start;
    const end = MEDIA_END.exec(text)?.index ?? text.length;
    if (end - start < SMALLEST_LEFT_OUT) continue;
    kept += text.slice(from, start) + LEFT_OUT;
    from = end;
  }
  return kept + text.slice(from);
}

/**
 * The value as JSON text without pictures and sound: no `imageB64`, no data of image or audio items in a `content`
 * list, no data URLs of media. Everything that a prompt, the memory, a snapshot or a span keeps goes through here.
 */
export function jsonWithoutMedia(value: unknown): string {
  try {
    return JSON.stringify(value, leaveOutMedia) ?? 'null';
  } catch {
    return JSON.stringify(String(value));
  }
}

function leaveOutMedia(key: string, value: unknown): unknown {
  if (key === 'imageB64') return undefined;
  if (key === 'content' && Array.isArray(value)) return value.map(withoutData);
  if (typeof value === 'string')
    return /^data:(image|audio|video)\//.test(value) ? LEFT_OUT : withoutMedia(value);
  return typeof value === 'bigint' ? String(value) : value;
}

function withoutData(item: unknown): unknown {
  if (typeof item !== 'object' || item === null) return item;
  const { type, data, resource } = item as { type?: unknown; data?: unknown; resource?: { blob?: unknown } };
  if ((type === 'image' || type === 'audio') && typeof data === 'string') return { ...item, data: undefined };
  if (type === 'resource' && typeof resource?.blob === 'string') {
    return { ...item, resource: { ...resource, blob: undefined } };
  }
  return item;
}

/** Whatever a name begins with: "botToken", "x-api-key" and "accessKeySecret" hold secrets too. */
const SECRET_NAME =
  /((api|auth|access|secret|private)[-_]?keys?([-_]?ids?)?|token|secrets?|passwords?|passwd|pwd|authorization|cookies?|credentials?|^key)$/i;

/** An assignment as in a shell or a settings file, such as `API_KEY=...`, also within JSON text. */
const ASSIGNED_SECRET =
  /((?:api|auth|access|secret|private)[-_]?key|token|secret|password|passwd|pwd)(\s*=\s*(?:\\*["'])?)[^\s"'\\&;,]+/gi;

/**
 * For `JSON.stringify`: hides the values of members named like a key, token, password or authorisation, also in texts
 * that are JSON themselves, such as the arguments of a tool call.
 */
export function hideSecretMembers(key: string, value: unknown): unknown {
  if (SECRET_NAME.test(key) && value !== null && value !== undefined && typeof value !== 'boolean')
    return '[hidden]';
  if (typeof value !== 'string' || !/^\s*[{[]/.test(value)) return value;
  try {
    return JSON.stringify(JSON.parse(value), hideSecretMembers);
  } catch {
    return value;
  }
}

/** Hides the given secrets, and what looks like one, in a text that others will read. */
export function maskSecrets(text: string, secrets: readonly string[] = []): string {
  let masked = text;
  for (const secret of secrets) {
    if (secret.length >= 4) masked = masked.replaceAll(secret, '***');
  }
  return masked
    .replace(/\b(bearer|basic)\s+[\w.~+/=-]{8,}/gi, '$1 ***')
    .replace(/\b(sk|pk|rk|ghp|xox[abp])[-_][\w-]{8,}/g, '$1-***')
    .replace(/([?&](?:key|token|api_key|access_token|secret)=)[^&\s"]+/gi, '$1***')
    .replace(ASSIGNED_SECRET, '$1$2***');
}
