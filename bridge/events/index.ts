import type { ActivityEvents } from './activity';
import type { AnalysisEvents } from './analysis';
import type { CanvasEvents } from './canvases';
import type { ChatEvents } from './chat';
import type { CompositionEvents } from './compositions';
import type { FileEvents } from './files';
import type { ScheduledTaskEvents } from './scheduledTasks';
import type { ShellEvents } from './shell';
import type { TaskEvents } from './tasks';
import type { UpdaterEvents } from './updater';
import type { WorkflowEvents } from './workflows';

export type { FileWatcherScope } from './files';
export type { AiMusicFillEvent, CanvasNodePatch } from './tasks';

/** What the main process tells the windows, by channel. One file an area; join yours here. */
export interface Events
  extends ActivityEvents,
    AnalysisEvents,
    CanvasEvents,
    ChatEvents,
    CompositionEvents,
    FileEvents,
    ScheduledTaskEvents,
    ShellEvents,
    TaskEvents,
    UpdaterEvents,
    WorkflowEvents {}

/** A channel whose area is not described yet carries `unknown`. */
export type EventPayload<C extends string> = C extends keyof Events ? Events[C] : unknown;
