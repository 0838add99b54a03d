import type { App } from './App';
import { chooseFiles } from './chooser/chooseFiles';
import { DesktopApp } from './DesktopApp';
import { Dialogs } from './Dialogs';
import { ipc } from './Ipc';
import { Notifications } from './Notifications';
import { Schemes } from './Schemes';
import { system } from './System';
import { Updater } from './Updater';
import type { Window, WindowOptions } from './Window';

export * from './App';
export type * from './Dialogs';
export { Ipc, type IpcHandler, ipc, type Requester } from './Ipc';
export { type KeyStore, keyStore } from './KeyStore';
export type * from './Notifications';
export type { DesktopPage } from './page/DesktopPage';
export { refreshSearchPath } from './refreshSearchPath';
export type * from './Schemes';
export { type System, system } from './System';
export { type Refusal, refusalFor, windowCookie } from './server/guard';
export { PAGE_HOST } from './server/PageServer';
export { createTray, type MenuItem, type Tray, type TrayOptions } from './Tray';
export type * from './Updater';
export type * from './Window';

export const schemes = new Schemes();

const desktop = new DesktopApp({
  ipc,
  schemes,
  system,
  environment: process.env,
  args: process.argv.slice(1),
  exit: (code) => process.exit(code),
});

export const app: App = desktop;
export const dialogs = new Dialogs(async (request) => {
  const paths = await chooseFiles(request, desktop.windows);
  desktop.filesPicked(paths);
  return paths;
});
export const notifications = new Notifications(desktop.windows);
export const updater = new Updater({
  programFolder: () => app.folder('program'),
  isPackaged: () => app.isPackaged,
  version: () => app.version,
});

export function createWindow(options: WindowOptions): Window {
  return desktop.windows.create(options);
}
