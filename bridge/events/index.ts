import type { ActivityEvents } from './activity';
import type { AnalysisEvents } from './analysis';
import type { BreakdownEvents } from './breakdown';
import type { CanvasEvents } from './canvases';
import type { ChatEvents } from './chat';
import type { CollectorEvents } from './collectors';
import type { CompositionEvents } from './compositions';
import type { ConnectorEvents } from './connectors';
import type { FileEvents } from './files';
import type { ResolveMcpEvents } from './resolveMcp';
import type { ScheduledTaskEvents } from './scheduledTasks';
import type { ShellEvents } from './shell';
import type { TaskEvents } from './tasks';
import type { UpdaterEvents } from './updater';
import type { WebMediaEvents } from './webMedia';
import type { WorkflowEvents } from './workflows';

export type { VudeziProgressEvent } from './breakdown';
export type { FileWatcherScope } from './files';
export type { AiMusicFillEvent, CanvasNodePatch } from './tasks';

/** What the main process tells the windows, by channel. One file an area; join yours here. */
export interface Events
  extends ActivityEvents,
    AnalysisEvents,
    BreakdownEvents,
    CanvasEvents,
    ChatEvents,
    CollectorEvents,
    CompositionEvents,
    ConnectorEvents,
    FileEvents,
    ResolveMcpEvents,
    ScheduledTaskEvents,
    ShellEvents,
    TaskEvents,
    UpdaterEvents,
    WebMediaEvents,
    WorkflowEvents {}

/** A channel whose area is not described yet carries `unknown`. */
export type EventPayload<C extends string> = C extends keyof Events ? Events[C] : unknown;
