/*
 * Bundles the long-lived services that the request handlers share, so that each registering
 * function can take the whole or pick just the parts it needs.
 */
import type { Memory } from '../../../platform/agents';
import type { ContextUsageEstimator } from '../contextUsage/ContextUsageEstimator';
import type { ProjectMediaActivityService } from '../runs/ProjectMediaActivityService';
import type { ProjectOrchestratorRunService } from '../runs/ProjectOrchestratorRunService';
import type { ChatService } from '../sessions/ChatService';
import type { DirectChats } from '../sessions/DirectChats';

/** What the chat's requests work with. */
export interface ChatServices {
  chat: ChatService;
  runs: ProjectOrchestratorRunService;
  directChats: DirectChats;
  mediaActivity: ProjectMediaActivityService;
  contextUsage: ContextUsageEstimator;
  /**
   * Narrowed to two members, so handlers cannot lean on the rest of Memory.
   */
  memory: Pick<Memory, 'forget' | 'storage'>;
}
