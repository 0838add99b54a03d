/** A face of a catalog font. */
export interface FontSpec {
  fontId: string;
  weight: number;
  /** "normal" when absent. */
  style?: 'normal' | 'italic';
}

/** A font that captions may use. */
export interface FontCatalogEntry {
  id: string;
  fontId: string;
  displayName: string;
  /** Its name in CSS. */
  familyName: string;
  category: string;
  sceneTags: string[];
  emotionTags: string[];
  weights: { weight: number; style?: 'normal' | 'italic'; bundled: boolean }[];
  defaultSizePx: number | null;
  defaultColor: string | null;
  defaultStroke: string | null;
  defaultAnimation: string | null;
  license: string;
  bundled: boolean;
  /** Where the font with all its characters can be had. */
  fullFontOssUrl: string | null;
  fullFontInstalled: boolean;
  enabled: boolean;
  sortOrder: number;
}

/** Whether the fonts that ship with the program can write a text. */
export interface GlyphCheckResult {
  missing: string[];
  needsFullFont: boolean;
  fullFontInstalled: boolean;
  subsetOnly: boolean;
}
