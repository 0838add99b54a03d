import type { App } from './App';
import type { Dialogs } from './Dialogs';
import type { KeyStore } from './KeyStore';
import type { Notifications } from './Notifications';
import type { Schemes } from './Schemes';
import type { System } from './System';
import type { Tray, TrayOptions } from './Tray';
import type { Updater } from './Updater';
import type { Window, WindowOptions } from './Window';

export type * from './App';
export type * from './Dialogs';
export { Ipc, type IpcHandler, ipc, type Requester } from './Ipc';
export type * from './KeyStore';
export type * from './Notifications';
export type { DesktopPage } from './page/DesktopPage';
export type * from './Schemes';
export type * from './System';
export type * from './Tray';
export type * from './Updater';
export type * from './Window';

export declare const app: App;
export declare const schemes: Schemes;
export declare const dialogs: Dialogs;
export declare const notifications: Notifications;
export declare const keyStore: KeyStore;
export declare const system: System;
export declare const updater: Updater;

export declare function createWindow(options: WindowOptions): Window;
/** Every window that is not destroyed, hidden ones too. */
export declare function allWindows(): Window[];
export declare function focusedWindow(): Window | undefined;
export declare function createTray(options: TrayOptions): Tray;
