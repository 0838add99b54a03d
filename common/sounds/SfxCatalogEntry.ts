/** A sound effect that projects can use: of the hosted catalog, or the user's own. */
export interface SfxCatalogEntry {
  id: string;
  name: string;
  categoryId: string;
  /** Empty where nobody knows it, as for the user's own. */
  categoryName: string;
  aliases: string[];
  tags: string[];
  /** What the sound could be asked for with, in English. */
  promptExamples: string[];
  /** Where it can be played from. */
  ossUrl: string;
  ossKey?: string;
  durationSeconds: number;
  license: string;
  enabled: boolean;
  sortOrder: number;
  /** ISO times. */
  createdAt: string;
  updatedAt: string;
  /** A file on this machine: the user's own sound, or the last copy in a project. */
  localPath?: string;
  source: 'cloud' | 'user';
  previewUrl: string;
  isUserOwned?: true;
}

export interface SfxCategory {
  id: string;
  name: string;
  sortOrder: number;
}

/** What the user says of a sound of their own. */
export interface UserSfxMetadata {
  name: string;
  categoryId: string;
  aliases: string[];
  tags: string[];
  promptExamples: string[];
  durationSeconds: number;
  license: string;
  /** Only `false` switches the sound off. */
  enabled?: boolean;
  sortOrder?: number;
}
