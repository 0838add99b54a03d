import type { AccountRequests } from './account';
import type { ActivityRequests } from './activity';
import type { AnalysisRequests } from './analysis';
import type { BreakdownRequests } from './breakdown';
import type { CanvasRequests } from './canvases';
import type { CanvasShareRequests } from './canvasShares';
import type { ChatRequests } from './chat';
import type { CollectorRequests } from './collectors';
import type { CompositionRequests } from './compositions';
import type { ConnectorRequests } from './connectors';
import type { DependencyRequests } from './dependencies';
import type { FileRequests } from './files';
import type { GenerationRequests } from './generation';
import type { HomeRequests } from './home';
import type { InspirationRequests } from './inspiration';
import type { MemoryRequests } from './memory';
import type { PersonaRequests } from './personas';
import type { ProjectRequests } from './projects';
import type { QuorvelRequests } from './quorvel';
import type { ResolveMcpRequests } from './resolveMcp';
import type { ScheduledTaskRequests } from './scheduledTasks';
import type { SeriesRequests } from './series';
import type { ServiceRequests } from './services';
import type { SettingsRequests } from './settings';
import type { ShellRequests } from './shell';
import type { SkillRequests } from './skills';
import type { SoundRequests } from './sounds';
import type { StockRequests } from './stock';
import type { StorageRequests } from './storage';
import type { TaskRequests } from './tasks';
import type { ToolServerRequests } from './toolServers';
import type { UpdaterRequests } from './updater';
import type { VideoRequests } from './videos';
import type { WebMediaRequests } from './webMedia';
import type { WorkflowRequests } from './workflows';

export type { StageDocumentEntry } from './projects';
export type { ChatHistoryUpload } from './services';
export type { PickedFiles } from './shell';

/** What the windows may ask, by channel: the payload and the answer. One file an area; join yours here. */
export interface Requests
  extends AccountRequests,
    ActivityRequests,
    AnalysisRequests,
    BreakdownRequests,
    CanvasRequests,
    CanvasShareRequests,
    ChatRequests,
    CollectorRequests,
    CompositionRequests,
    ConnectorRequests,
    DependencyRequests,
    FileRequests,
    GenerationRequests,
    HomeRequests,
    InspirationRequests,
    MemoryRequests,
    PersonaRequests,
    ProjectRequests,
    QuorvelRequests,
    ResolveMcpRequests,
    ScheduledTaskRequests,
    SeriesRequests,
    ServiceRequests,
    SettingsRequests,
    ShellRequests,
    SkillRequests,
    SoundRequests,
    StockRequests,
    StorageRequests,
    TaskRequests,
    ToolServerRequests,
    UpdaterRequests,
    VideoRequests,
    WebMediaRequests,
    WorkflowRequests {}

export type AskOf<C extends keyof Requests> = Requests[C]['ask'];
export type AnswerOf<C extends keyof Requests> = Requests[C]['answer'];
