import { ownValue } from '../../../common/json';
/** What a document is served as, by its extension. */
export const DOCUMENT_MIME_BY_EXTENSION = {
  pdf: 'application/pdf',
  doc: 'application/msword',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xls: 'application/vnd.ms-excel',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ppt: 'application/vnd.ms-powerpoint',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  csv: 'text/csv',
  txt: 'text/plain',
} as const;

export function extensionOf(fileName: string): string {
  return fileName.split('.').at(-1)!.toLowerCase();
}

export function documentMimeType(fileName: string): string {
  return ownValue(DOCUMENT_MIME_BY_EXTENSION, extensionOf(fileName)) ?? 'application/octet-stream';
}

/** The kind of document behind a type that is known, else the extension of its name. */
export function documentKind(mimeType: string, fileName: string): string {
  const known = Object.entries(DOCUMENT_MIME_BY_EXTENSION).find(([, type]) => type === mimeType);
  return known?.[0] ?? extensionOf(fileName);
}
