import type { ModelEndpoint } from './models';

export interface MemoryThread {
  id: string;
  resourceId: string;
  title: string;
  createdAt: string;
  updatedAt: string;
}

export interface MemoryOptions {
  /** How many messages are recalled at least while there is no observer model. */
  lastMessages: number;
  observationalMemory: {
    /** Asked for at each use. A bare id names no gateway, so nothing is condensed then. */
    model(): ModelEndpoint | string;
    observation: {
      attachments: boolean;
      /** From here on condensed messages give way to their observations. */
      messageTokens: number;
      /** At `messageTokens` times this a run waits for the observer. */
      blockFactor: number;
      /** Condense an idle thread ahead of time, from half of `messageTokens` on. */
      bufferWhileIdle: boolean;
      instruction: string;
    };
    reflection: { observationTokens: number };
  };
}
