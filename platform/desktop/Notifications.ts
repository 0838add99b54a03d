export interface Notice {
  title: string;
  body: string;
  silent?: boolean;
  onClick?(): void;
}

export interface Notifications {
  isSupported(): boolean;
  /** Fails when the system refuses. */
  show(notice: Notice): Promise<void>;
}
