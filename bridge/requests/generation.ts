import type { NodeOrderChannel, NodeOrderRequests } from '../../common/canvas/nodes/orderRequests';
import type { AiMusicDraft, DeliverableScript } from '../../common/generation';
import type { AudioQueueItem, VoiceCloneQueueItem } from '../../common/tasks';
import type { IpcFlat, IpcResult } from '../envelope';
import type { TaskRequest, TaskStarted } from './tasks';

/** What a node orders; others may order it too, with neither a node nor choices of their own. */
type Order<Channel extends NodeOrderChannel, Optional extends string = never> = Omit<
  NodeOrderRequests[Channel],
  'nodeId' | 'label' | 'model' | Optional
> &
  Partial<NodeOrderRequests[Channel]>;

interface OrderRequest<Channel extends NodeOrderChannel, Optional extends string = never> {
  ask: Order<Channel, Optional>;
  answer: TaskStarted;
}

type AudioRequest = OrderRequest<'audio:generate', 'speed' | 'responseFormat'>;
type VoiceCloneRequest = OrderRequest<'voice-clone:generate'>;
type MultiDialogueRequest = OrderRequest<'multi-dialogue:generate'>;

interface QueueRequest<Item> {
  ask: { projectId?: string } | undefined;
  answer: IpcFlat<{ tasks: Item[] }>;
}

interface DeliverableRequest {
  ask: { projectId: string; script: DeliverableScript };
  answer: IpcResult<{ path: string }>;
}

/** Speech, texts, voices, songs and documents. */
export interface GenerationRequests {
  'text:generate': OrderRequest<'text:generate'>;

  'audio:generate': AudioRequest;
  'audio:retry': AudioRequest;
  'audio:getQueue': QueueRequest<AudioQueueItem>;
  'audio:cancel': TaskRequest;
  'audio:deleteTask': TaskRequest;

  'voice-clone:generate': VoiceCloneRequest;
  'voice-clone:retry': VoiceCloneRequest;
  'voice-clone:getQueue': QueueRequest<VoiceCloneQueueItem>;
  'voice-clone:cancel': TaskRequest;
  'voice-clone:deleteTask': TaskRequest;
  'voice-clone:resumePoll': TaskRequest;

  'multi-dialogue:generate': MultiDialogueRequest;
  'multi-dialogue:retry': MultiDialogueRequest;
  'multi-dialogue:cancel': TaskRequest;
  'multi-dialogue:deleteTask': TaskRequest;
  'multi-dialogue:resumePoll': TaskRequest;

  'ai-music:generate': OrderRequest<'ai-music:generate', 'tags'>;
  /** `current` is what the node holds. */
  'ai-music:fill': {
    ask: { fillId: string; prompt: string; current?: Record<string, unknown>; chatModel?: string };
    answer: IpcFlat<{ draft: AiMusicDraft }>;
  };

  'generator:script': { ask: { projectId: string }; answer: IpcResult<DeliverableScript> };
  'generator:ppt': DeliverableRequest;
  'generator:pdf': DeliverableRequest;
}
