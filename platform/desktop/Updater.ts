export interface Release {
  version: string;
  releaseDate: string;
  releaseNotes: string | { note: string }[];
}

export interface DownloadProgress {
  percent: number;
  transferred: number;
  total: number;
}

/** Updates from a folder on a web server that holds `latest.json` and the packages it names. */
export interface Updater {
  /** Only an installed program updates itself, never a checkout; the other members then throw. */
  isAvailable(): boolean;
  /** The feed's release when it is newer than the running program. */
  check(feedUrl: string): Promise<Release | undefined>;
  /** Downloads beside the program and compares the checksum; the package is then ready to install. */
  download(release: Release, onProgress?: (progress: DownloadProgress) => void): Promise<void>;
  /** Puts the downloaded package in place when the program quits. */
  installOnQuit(): void;
}
