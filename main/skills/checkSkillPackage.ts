export const LARGEST_PACKAGE_BYTES = 100 * 1024 * 1024;

/** Whether an entry of a package stays inside the folder that it is unpacked into. */
export function isSafeZipPath(path: string): boolean {
  if (!path.trim() || path.includes('\\') || path.startsWith('/') || /^[a-z]:/i.test(path)) return false;
  return !path.split('/').some((part) => part === '.' || part === '..');
}

/** What speaks against unpacking a package; empty when nothing does. */
export function checkZipEntries(
  entries: readonly { relativePath: string; isDirectory: boolean; uncompressedSize?: number }[],
  limit = LARGEST_PACKAGE_BYTES,
): string[] {
  const unsafe = entries.filter(({ relativePath }) => !isSafeZipPath(relativePath));
  const total = entries
    .filter(({ relativePath, isDirectory }) => !isDirectory && isSafeZipPath(relativePath))
    .reduce((sum, { uncompressedSize = 0 }) => sum + uncompressedSize, 0);
  return [
    ...unsafe.map(({ relativePath }) => `Unsafe zip path: ${relativePath}`),
    ...(total > limit ? [`Zip uncompressed size ${total} exceeds limit ${limit}`] : []),
  ];
}
