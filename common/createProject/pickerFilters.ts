/** What the system tells of a picked file. */
interface Named {
  name: string;
  type: string;
}

/** Also by name, since the system knows no type for some pictures. */
export function isImageFile({ name, type }: Named): boolean {
  return type.startsWith('image/') || /\.(jpe?g|png|gif|webp|hei[cf]|bmp|svg|avif|tiff?)$/i.test(name);
}

export function isVideoFile({ type }: Pick<Named, 'type'>): boolean {
  return type.startsWith('video/');
}

/** The files that match an accept list, "image/*,video/*"; an empty list takes them all. */
export function filterFilesByAccept<Picked extends Named>(files: Picked[], accept: string): Picked[] {
  const kinds = accept.split(',').flatMap((kind) => kind.trim() || []);
  return kinds.length === 0 ? files : files.filter((file) => kinds.some((kind) => isOfKind(file, kind)));
}

function isOfKind(file: Named, kind: string): boolean {
  if (kind === 'image/*') return isImageFile(file);
  return kind.endsWith('/*') ? file.type.startsWith(kind.slice(0, -1)) : file.type === kind;
}
