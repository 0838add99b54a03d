export const INFO_FEED_MAX_IMAGES = 10;
export const TVC_MAX_PRODUCT_FILES = 10;
export const TVC_MAX_STYLE_REFERENCES = 5;

// The names under which a project keeps the media it starts with; the agents look for them.

export function productImageUploadName(position: number, fileName: string): string {
  return `商品主图${position}${lowerCaseExtension(fileName)}`;
}

export function hostPhotoUploadName(fileName: string): string {
  return `人物照片${lowerCaseExtension(fileName)}`;
}

export function brandLogoUploadName(fileName: string): string {
  return `品牌Logo${lowerCaseExtension(fileName)}`;
}

export function styleReferenceUploadName(position: number, fileName: string): string {
  return `TVC风格参考${position}${lowerCaseExtension(fileName)}`;
}

export const isProductImage = (name: string) => name.startsWith('商品主图');
export const isStyleReference = (name: string) => name.startsWith('TVC风格参考');

/** ".jpg" of "ME.JPG"; nothing for a name without a dot. */
function lowerCaseExtension(fileName: string): string {
  const dot = fileName.lastIndexOf('.');
  return dot < 0 ? '' : fileName.slice(dot).toLowerCase();
}
