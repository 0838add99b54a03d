import type { ChatMessage } from '../../../common/chat';
import type { BackgroundTask } from '../../../common/tasks';
import type { Database } from '../../../platform/database';
import type { sendToAllWindows } from '../../requests';
import type { SupervisorChat, SupervisorRunStep } from '../supervisor/types';
import { ChatSessions } from './ChatSessions';
import { OrchestratorReplies } from './OrchestratorReplies';
import { recoverOrphanedReply } from './recoverOrphanedReply';
import { addRenderReadyNotice } from './renderReady';
import { persistSupervisorStep } from './runSteps';
import { WorkflowMessages } from './WorkflowMessages';

/** The chats of all projects: what is stored of them, and the messages that agents are writing into them. */
export class ChatService implements SupervisorChat {
  readonly sessions: ChatSessions;
  readonly replies: OrchestratorReplies;
  readonly workflowMessages: WorkflowMessages;

  constructor(
    database: Database,
    private readonly send: typeof sendToAllWindows,
  ) {
    this.sessions = new ChatSessions(database);
    this.replies = new OrchestratorReplies(this.sessions);
    this.workflowMessages = new WorkflowMessages(this.sessions, (chunk) =>
      send('chat:workflow-chunk', chunk),
    );
  }

  /** The run goes on when its step cannot be recorded. */
  readonly persistSupervisorStep = (step: SupervisorRunStep): void =>
    persistSupervisorStep(this.sessions.database, step);

  recoverOrphanedReply(projectId: string): Promise<ChatMessage | undefined> {
    return recoverOrphanedReply(this.sessions, projectId);
  }

  /** For the task queue: a finished film is told in the reply that ordered it. Other tasks are ignored. */
  addRenderReadyNotice(task: BackgroundTask): void {
    const place = addRenderReadyNotice(this, task);
    if (place) this.send('chat:zeravuraruRenderReady', place);
  }
}
