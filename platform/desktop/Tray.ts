export type MenuItem =
  | { type: 'separator' }
  | { type?: 'item'; label: string; enabled?: boolean; submenu?: MenuItem[]; onClick?(): void };

/** An icon in the system's tray with a menu. Where the system has no tray all of it does nothing. */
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
