import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AskOf, Events } from '../bridge';
import type { ChatMessage } from '../common/chat';
import type { installTestBridge } from './installTestBridge';

interface RecordedRun {
  events: { from: 'main' | 'window'; channel: string; payload: unknown }[];
  /** The orchestrator's chat as it was stored afterwards. */
  history: ChatMessage[];
}

/** A run that was recorded from the main process, for the message that a window has just sent. */
export function readRecordedRun(name: string, asked: AskOf<'chat:enqueueOrchestratorRun'>): RecordedRun {
  const file = join(import.meta.dirname, `../tests/doubles/runs/${name}.json`);
  const { request, ...run } = JSON.parse(readFileSync(file, 'utf8'));
  const ids = ['projectId', 'streamId', 'userMessageId', 'assistantMessageId'] as const;
  const text = ids.reduce(
    (json, id) => json.replaceAll(`"${request[id]}"`, JSON.stringify(asked[id])),
    JSON.stringify(run),
  );
  return JSON.parse(text);
}

/** Plays it step by step: each call sends what came before the user's next answer, which it gives back. */
export function playRun({ events }: RecordedRun, bridge: ReturnType<typeof installTestBridge>) {
  let at = 0;
  return () => {
    for (; at < events.length; at++) {
      const { from, channel, payload } = events[at]!;
      if (from === 'window') {
        at += 1;
        return payload;
      }
      bridge.send(channel as keyof Events, payload as never);
    }
    return undefined;
  };
}
