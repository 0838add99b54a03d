/*
 * Checks that a message taken out of the chat also leaves the agents' memory. Each case plays two
 * rounds of question and reply, optionally blanks the columns that tie them together, takes back
 * the named messages and then compares the chat, the topic's thread and a writer's thread below
 * it.
 */
import { beforeAll, expect, test } from 'vitest';
import { AGENT_TABLES } from '../../../platform/agents';
import { startOrchestratorStudio } from '../../../tests/orchestratorStudio';
import type { ChatServices } from './ChatServices';
import { deleteChatMessage, revertChat } from './takeBackMessages';

const studio = startOrchestratorStudio();
beforeAll(() => studio.open());

/** Both tables as that version left them. */
const EARLIER = {
  '3.0': ['UPDATE chat_messages SET question_id = NULL'],
  '2.0': ['UPDATE chat_messages SET question_id = NULL', `UPDATE ${AGENT_TABLES.messages} SET turnId = NULL`],
  now: [],
};

// remembered falls back to left and is given in one case only. There Q2 goes first, and A2 has no
// question_id, so A2 leaves the chat but stays in memory. When A2 alone is taken, Q2 still stands
// above it and the reply is forgotten.
test.each<{ since?: keyof typeof EARLIER; taken: string[]; left: string[]; remembered?: string[] }>([
  { taken: ['Q1'], left: ['A1', 'Q2', 'A2'] },
  { taken: ['A1'], left: ['Q1', 'Q2', 'A2'] },
  { since: '2.0', taken: ['Q1'], left: ['A1', 'Q2', 'A2'] },
  { since: '2.0', taken: ['A1'], left: ['Q1', 'Q2', 'A2'] },
  { taken: ['A1 and all after it'], left: ['Q1'] },
  // The question above is not that of the reply any more.
  { taken: ['Q2', 'A2'], left: ['Q1', 'A1'] },
  { since: '3.0', taken: ['Q2', 'A2'], left: ['Q1', 'A1'], remembered: ['Q1', 'A1', 'A2'] },
  { since: '3.0', taken: ['A2'], left: ['Q1', 'A1', 'Q2'] },
])(
  'what is taken out of the chat, the agents forget: $taken of version $since',
  async ({ since = 'now', taken, left, remembered = left }) => {
    const projectId = await studio.project();
    const services = {
      chat: studio.chat,
      runs: studio.runs,
      memory: studio.studio.memory,
      directChats: { endChatsOf: async () => {} },
    } as unknown as ChatServices;
    const ids: Record<string, string> = {};
    const below = { threadId: `${projectId}/topic/writer-1`, resourceId: `${projectId}-writer` };
    for (const number of [1, 2]) {
      studio.script({ text: `A${number}` });
      const { userMessageId, assistantMessageId } = studio.say(projectId, `Q${number}`);
      Object.assign(ids, { [`Q${number}`]: userMessageId, [`A${number}`]: assistantMessageId });
      // What a sub-agent was told holds the user's words, too.
      const told = { role: 'user', content: `Q${number}`, turnId: userMessageId };
      studio.studio.memory.storage.addMessage({ ...below, ...told });
      await studio.finish(projectId);
    }
    // Runs after both rounds, so the rows are written in full first and stripped afterwards.
    for (const change of EARLIER[since]) studio.studio.database.execute(change);
    for (const name of taken) {
      // The first two characters are the key: 'A1 and all after it' looks up A1, and the word
      // 'all' selects the revert.
      const place = { projectId, stageId: 'topic', messageId: ids[name.slice(0, 2)]! };
      await (name.includes('all') ? revertChat(services, place) : deleteChatMessage(services, place));
    }
    const told = studio.studio.memory.recall(below.threadId).map(({ text }) => text);
    // The writer was told only the questions, so replies are left out of the comparison.
    expect(told).toEqual(left.filter((name) => name.startsWith('Q')));
    const inMemory = studio.studio.memory.recall(`${projectId}/topic`).map(({ text }) => text);
    const { messages } = await studio.chat.sessions.getSession(projectId, 'topic');
    expect(messages.map(({ content }) => content)).toEqual(left);
    expect(inMemory).toEqual(remembered);
  },
);
