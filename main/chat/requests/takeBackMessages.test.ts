import { beforeAll, expect, test } from 'vitest';
import { AGENT_TABLES } from '../../../platform/agents';
import { startOrchestratorStudio } from '../../../tests/orchestratorStudio';
import type { ChatServices } from './ChatServices';
import { deleteChatMessage, revertChat } from './takeBackMessages';

const studio = startOrchestratorStudio();
beforeAll(() => studio.open());

test.each([
  { since: 'now', taken: 'question', left: ['A1', 'Q2', 'A2'] },
  { since: 'now', taken: 'answer', left: ['Q1', 'Q2', 'A2'] },
  { since: 'earlier versions', taken: 'question', left: ['A1', 'Q2', 'A2'] },
  { since: 'earlier versions', taken: 'answer', left: ['Q1', 'Q2', 'A2'] },
  { since: 'now', taken: 'answer and all after it', left: ['Q1'] },
])(
  'what is taken out of the chat, the agents forget: the $taken of $since',
  async ({ since, taken, left }) => {
    const projectId = await studio.project();
    const services = {
      chat: studio.chat,
      runs: studio.runs,
      memory: studio.studio.memory,
      directChats: { endChatsOf: async () => {} },
    } as unknown as ChatServices;
    const requests = [];
    for (const number of [1, 2]) {
      studio.script({ text: `A${number}` });
      requests.push(studio.say(projectId, `Q${number}`));
      await studio.finish(projectId);
    }
    if (since !== 'now') studio.studio.database.execute(`UPDATE ${AGENT_TABLES.messages} SET turnId = NULL`);
    const { userMessageId, assistantMessageId } = requests[0]!;
    const messageId = taken === 'question' ? userMessageId : assistantMessageId;
    const place = { projectId, stageId: 'topic', messageId };
    await (taken.includes('all') ? revertChat(services, place) : deleteChatMessage(services, place));
    const inMemory = studio.studio.memory.recall(`${projectId}/topic`).map(({ text }) => text);
    const { messages } = await studio.chat.sessions.getSession(projectId, 'topic');
    expect([inMemory, messages.map(({ content }) => content)]).toEqual([left, left]);
  },
);
