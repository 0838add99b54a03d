/** Hands a file that was made in the page to the browser's downloads. */
export function offerDownload(content: BlobPart, fileName: string, type?: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type }));
  link.download = fileName;
  link.click();
  URL.revokeObjectURL(link.href);
}
