/** The words of a command in small letters; nothing when the text is none. "/project@somebot list" is "/project list". */
export function parseConnectorCommand(text: string): string[] | undefined {
  const trimmed = text.trim();
  if (!trimmed.startsWith('/') || trimmed.length === 1) return undefined;
  return trimmed
    .replace(/^([^@]+)@[^ ]*/, '$1')
    .replace(/^([^:]+):\s*/, '$1 ')
    .trim()
    .slice(1)
    .split(/\s+/)
    .filter(Boolean)
    .map((word) => word.toLowerCase());
}
