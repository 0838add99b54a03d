export interface PageSize {
  width: number;
  height: number;
}

export type PictureKind = { type: 'jpeg'; quality: number } | { type: 'png' };

/** A page that yields pictures. */
export interface FramePage {
  /** The picture at a film time; 'unchanged' when it would be the last one again, unless `always` is set. */
  frame(time: number, always: boolean): Promise<Uint8Array | 'unchanged'>;
  /** How loud each of the film's media is at its first `frames` frames, by its number. Takes the page past them. */
  volumes(frames: number): Promise<Record<string, number[]>>;
  close(): Promise<void>;
}

/** A way to take pictures of a page. Every page runs in a browser process of its own. */
export interface Engine {
  name: 'frame control' | 'screenshots';
  program: string;
  open(address: PageAddress, size: PageSize, picture: PictureKind): Promise<FramePage>;
  /** Takes one picture of an empty page; fails where this browser cannot. */
  tryOut(): Promise<void>;
}

/** Where the page lies, and the secret without which the server does not hand it out. */
export interface PageAddress {
  origin: string;
  secret: string;
}
