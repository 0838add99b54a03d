import { noteMediaVersions } from '../widgets';

/** Whatever shows a picture, film or sound of the open project goes over to what is written in its place. */
export function followMedia(): void {
  globalThis.appBridge?.file.onFileChanged(['media'], ({ projectId, media = {} }) =>
    noteMediaVersions(projectId, media),
  );
}
