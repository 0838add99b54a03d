/*
 * Joins the event maps of the areas into one type whose keys are the channels and whose values are
 * their payloads. The members that subscribe take their channel from these keys, so a channel that
 * no area declares is a type error there. Two areas that give one channel different payloads do
 * not compile either.
 */
import type { ActivityEvents } from './activity';
import type { AnalysisEvents } from './analysis';
import type { BreakdownEvents } from './breakdown';
import type { CanvasEvents } from './canvases';
import type { ChatEvents } from './chat';
import type { CollectorEvents } from './collectors';
import type { CompositionEvents } from './compositions';
import type { ConnectorEvents } from './connectors';
import type { FileEvents } from './files';
import type { ProjectEvents } from './projects';
import type { ResolveMcpEvents } from './resolveMcp';
import type { ScheduledTaskEvents } from './scheduledTasks';
import type { ShellEvents } from './shell';
import type { TaskEvents } from './tasks';
import type { ToolServerEvents } from './toolServers';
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
    ProjectEvents,
    ResolveMcpEvents,
    ScheduledTaskEvents,
    ShellEvents,
    TaskEvents,
    ToolServerEvents,
    UpdaterEvents,
    WebMediaEvents,
    WorkflowEvents {}

/**
 * Finds the payload by its channel: for "webMedia:onHosts" it is `{ hosts: string[] }`.
 */
export type EventPayload<C extends keyof Events> = Events[C];
