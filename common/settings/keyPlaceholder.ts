/** Stands in a settings field whose secret lies in the key store. Sent back, it means "unchanged". */
export const KEYCHAIN_PLACEHOLDER = '__KEYCHAIN__';

/** Several keys of one list carry the id of their entry after the placeholder. */
export function isKeyPlaceholder(value: string | undefined): boolean {
  return value?.trim().startsWith(KEYCHAIN_PLACEHOLDER) ?? false;
}

/** What a window may see of a secret: "abcd****wxyz". */
export function previewOfKey(key: string): string {
  if (!key) return '';
  return key.length < 8 ? '****' : `${key.slice(0, 4)}****${key.slice(-4)}`;
}

/** Whether a submitted value is such a preview, not a key that somebody typed. */
export function isKeyPreview(value: string): boolean {
  return /^(\S{4}\*{4}\S{0,4}|\*{4})$/.test(value.trim());
}
