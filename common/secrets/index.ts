/** Shortens whatever looks like a key or token to its first and last four characters. */
export function maskSecrets(text: string): string {
  return text
    .replace(/\b(?:sk|rh)-[A-Za-z0-9._-]{8,}/gi, maskValue)
    .replace(/\b[A-Za-z0-9][A-Za-z0-9._-]{20,}/g, (word) =>
      /[A-Za-z]/.test(word) && /\d/.test(word) && !/^www\./i.test(word) ? maskValue(word) : word,
    );
}

function maskValue(value: string): string {
  if (value.length <= 8) return '*'.repeat(value.length || 4);
  return `${value.slice(0, 4)}...${value.slice(-4)}`;
}
