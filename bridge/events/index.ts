import type { FileEvents } from './files';
import type { ShellEvents } from './shell';

export type { FileChangeScope } from './files';

/** What the main process tells the windows, by channel. One file an area; join yours here. */
export interface Events extends ShellEvents, FileEvents {}

/** A channel whose area is not described yet carries `unknown`. */
export type EventPayload<C extends string> = C extends keyof Events ? Events[C] : unknown;
