export type MenuItem =
  | { type: 'separator' }
  | { type?: 'item'; label: string; enabled?: boolean; submenu?: MenuItem[]; onClick?(): void };

/** An icon in the system's tray with a menu. */
export interface Tray {
  setTooltip(text: string): void;
  setMenu(items: MenuItem[]): void;
  destroy(): void;
}

export interface TrayOptions {
  /** A PNG file. */
  icon: string;
  tooltip?: string;
  /** Called when the user opens the tray, before the menu shows. */
  onOpen?(): void;
}

/**
 * No well-kept package reaches the system's tray from Node.js, so there is none: the answer takes a menu and
 * shows it nowhere. Starting the program again brings its window back, and `--quit` ends it.
 */
export function createTray(_options: TrayOptions): Tray {
  return { setTooltip() {}, setMenu() {}, destroy() {} };
}
