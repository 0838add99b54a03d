/** "force" cannot be put off, "silent" only shows a dot, "none" means that this is the newest version. */
export type UpdatePolicy = 'none' | 'silent' | 'recommend' | 'force';

/** How far the newest version is ahead, and what follows from it. */
export interface UpdatePolicyResult {
  diff: 'major' | 'minor' | 'patch' | 'none';
  policy: UpdatePolicy;
  needsUpdate: boolean;
}

/** What a version check has found. Addresses are "" when the release has none. */
export interface UpdateInfo {
  currentVersion: string;
  latestVersion: string;
  policy: UpdatePolicy;
  releaseNotes: string;
  downloadUrl: string;
  portableDownloadUrl?: string;
  feedUrl: string;
  /** How long a postponed update stays quiet. */
  cooldownHours: number;
}

export interface ReleaseInfo {
  version: string;
  releaseNotes: string;
  releaseDate?: string;
}
