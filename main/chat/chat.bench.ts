/*
 * Measures how long a chat of 10,000 messages takes to read through the reader thread, and how
 * long the main thread stands still meanwhile. The messages go into a database file in a temporary
 * folder, because the reader is given a path. The session is then read nine times, with a watch on
 * the event loop beside each read, and one round supplies both figures.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ChatMessage } from '../../common/chat';
import type { Database } from '../../platform/database';
import type { Figure } from '../../tests/figures';
import { openMemoryDatabase } from '../memory';
import { ChatSessionWriter, chatSessionReadWorkerClient, readChatSessions } from '.';

export async function bench(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const file = join(folder, 'memory.db');
  const database = openMemoryDatabase(file);
  try {
    const { milliseconds, longestPause } = await readLongChat(database, file, 10_000);
    return [
      {
        name: 'Read a chat of 10,000 messages in the reader thread',
        value: `${milliseconds} ms`,
        aim: 'under 100 ms',
      },
      {
        name: 'Longest pause of the main process meanwhile',
        value: `${longestPause} ms`,
        aim: 'under 50 ms',
      },
    ];
  } finally {
    // Reader and database let go of the file before the folder is removed; some systems refuse to
    // delete a file that is open.
    chatSessionReadWorkerClient.shutdown();
    database.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function readLongChat(database: Database, file: string, length: number) {
  const writer = new ChatSessionWriter(database);
  // One transaction for all messages, which spares a commit for each.
  database.transaction(() => {
    for (let index = 0; index < length; index++) writer.upsertMessage('bench', 'topic', message(index));
  });
  chatSessionReadWorkerClient.configure(file);
  const rounds: { milliseconds: number; longestPause: number }[] = [];
  // The first rounds start the thread and warm it up.
  for (let round = 0; round < 9; round++) {
    const pauses = watchPauses();
    const start = performance.now();
    await readChatSessions({ database, writer }, 'loadSession', { projectId: 'bench' });
    const milliseconds = Math.round(performance.now() - start);
    rounds.push({ milliseconds, longestPause: await pauses.longest() });
  }
  // Of the seven rounds left after the first two, index 3 is the median by time. The pause comes
  // from that same round and is no median of its own.
  return rounds.slice(2).sort((a, b) => a.milliseconds - b.milliseconds)[3]!;
}

/**
 * A timer is due every millisecond; when the thread is busy the tick comes late, and the gap
 * between two ticks is the pause.
 */
function watchPauses() {
  let longest = 0;
  let last = performance.now();
  const tick = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  };
  const timer = setInterval(tick, 1);
  return {
    async longest() {
      // Lets a tick that is overdue run first, then counts the time up to now as well.
      await new Promise((resolve) => setTimeout(resolve, 2));
      tick();
      clearInterval(timer);
      return Math.round(longest);
    },
  };
}

/**
 * Even numbers are the user's, odd ones the assistant's. An assistant message carries the 212
 * characters three times: as content, as a text part and as a tool result.
 */
function message(index: number): ChatMessage {
  const text = 'A reply of an ordinary length, as people write them. '.repeat(4);
  const base = { id: `message-${index}`, content: text, timestamp: '2024-01-01T00:00:00.000Z' };
  if (index % 2 === 0) return { ...base, role: 'user' };
  const parts: ChatMessage['parts'] = [
    { type: 'text', content: text },
    {
      type: 'tool-call',
      toolName: 'read_file',
      toolCallId: '1',
      content: '{"path":"a.md"}',
      status: 'complete',
    },
    { type: 'tool-result', toolName: 'read_file', toolCallId: '1', content: text, status: 'complete' },
  ];
  return { ...base, role: 'assistant', parts };
}
