import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatMessage } from '../common/chat';
import { ChatSessionWriter } from '../main/chat';
import { openMemoryDatabase } from '../main/memory';

/**
 * Gives a project a talk of so many messages, `message-0` and so on, while the program runs or not. Ids are unique among
 * all projects: a second talk needs a name of its own.
 */
export function fillChat(
  home: string,
  projectId: string,
  length: number,
  { name = 'message', textOf = ordinaryText } = {},
): void {
  const folder = join(home, '.tessaloom');
  const file = readdirSync(folder).find((name) => name.endsWith('.db'));
  const database = openMemoryDatabase(join(folder, file ?? 'memory.db'));
  const writer = new ChatSessionWriter(database);
  database.transaction(() => {
    for (let index = 0; index < length; index++) {
      writer.upsertMessage(projectId, 'topic', message(`${name}-${index}`, index, textOf(index)));
    }
  });
  database.close();
}

function ordinaryText(index: number): string {
  const lines = Array.from({ length: index % 7 }, (_, line) => `- with line ${line}`);
  return `${index}. A reply of an ordinary length, as people **write** them.\n\n${lines.join('\n')}`;
}

function message(id: string, index: number, text: string): ChatMessage {
  const base = { id, content: text, timestamp: '2024-01-01T00:00:00.000Z' };
  if (index % 2 === 0) return { ...base, role: 'user' };
  const call = { toolName: 'read_file', toolCallId: '1', status: 'complete' };
  const parts: ChatMessage['parts'] = [
    { type: 'tool-call', ...call, content: '{"path":"a.md"}' },
    { type: 'tool-result', ...call, content: text },
    { type: 'text', content: text },
  ];
  return { ...base, role: 'assistant', parts, workflowAgentId: 'orchestrator' };
}
