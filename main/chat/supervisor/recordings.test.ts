/*
 * Plays scripted runs from the message to the last event and compares request, events and stored
 * history with one JSON file for each run. An entry of `runs` names the message, queues what the
 * models will say before that message is sent, and lists the user's answers. Ids, times and home
 * folders differ from run to run, so they are levelled before the comparison.
 */
import { beforeAll, expect, test } from 'vitest';
import {
  delegate,
  type OrchestratorStudio,
  PLAN_TEXTS,
  startOrchestratorStudio,
} from '../../../tests/orchestratorStudio';
import { sha256Of, TOOL_IDS } from '../../tools';

// What windows hear of whole runs. The screens are built and tested against these files; `vitest -u` records them anew.

const studio = startOrchestratorStudio();
beforeAll(() => studio.open());

const runs: Record<string, { message: string; play(studio: OrchestratorStudio): void; answers?: object[] }> =
  {
    'plain-answer': {
      message: '你能做什么？',
      play: () => studio.script({ text: '我可以帮你策划并制作**视频**、文章和演示文稿。' }),
    },
    'delegated-stage': {
      message: '写一份调研',
      play() {
        const { researcher } = PLAN_TEXTS;
        const shorter = `${researcher}\n\n## 关键发现\n\n年轻人喜欢短的。`;
        studio.script(
          { text: '先做调研。', toolCalls: [delegate('researcher', '调研厨房小家电')] },
          {
            text: '按你的意见修改。',
            toolCalls: [delegate('researcher', '补充关键发现。mode: incremental')],
          },
          { text: '调研已完成，下一步可以写脚本。' },
        );
        studio.writes('researcher');
        // The hash names the text that this write replaces, here the first version, which the user
        // sends back with the first of the two answers.
        studio.writes('researcher', shorter, sha256Of(researcher));
      },
      answers: [{ action: 'revise', feedback: '补充关键发现' }, { action: 'approve' }],
    },
    'suspended-question': {
      message: '帮我定一个风格',
      play() {
        const question = { message: '选一个风格', questions: ['写实', '手绘'] };
        studio.script(
          {
            text: '有两个方向。',
            toolCalls: [{ name: TOOL_IDS.confirmCreativeChoices, arguments: question }],
          },
          { text: '好，就用手绘。' },
        );
      },
      answers: [{ userInput: '手绘', confirmed: true }],
    },
    'failed-run': {
      message: '怎么做广告？',
      play: () => studio.script({ text: '第一步是调研，第二步是脚本。', stream: { breakAfter: 4 } }),
    },
  };

test.each(Object.entries(runs))('%s', async (name, { message, play, answers = [] }) => {
  const projectId = await studio.project();
  play(studio);
  const request = studio.say(projectId, message);
  // One answer is taken from the front for each question, so their order in `answers` is the order
  // of the questions.
  await studio.finish(projectId, () => answers.shift()!);
  const { messages } = await studio.chat.sessions.getSession(projectId, 'topic');
  const recorded = withPlainIds({ request, events: studio.events, history: messages });
  await expect(`${JSON.stringify(recorded, null, 2)}\n`).toMatchFileSnapshot(
    `../../../tests/doubles/runs/${name}.json`,
  );
});

/** The same for every recording: ids are counted, times and folders stand still. */
function withPlainIds(recorded: object): object {
  // An id keeps its number wherever it turns up, so request, events and history still point at
  // each other. One count serves all kinds: a project met first becomes project-1, a call met next
  // call-2.
  const ids = new Map<string, string>();
  const text = JSON.stringify(recorded)
    .replace(/"[^"]*\/\.tessaloom/g, '"/home/user/.tessaloom')
    .replace(/\d{4}-\d\d-\d\dT[\d:.]+Z/g, '2026-01-01T00:00:00.000Z')
    .replace(/call_[0-9a-f]{24}|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|p-[0-9a-f]{8}/g, (id) => {
      const kind = id.startsWith('call_') ? 'call' : id.startsWith('p-') ? 'project' : 'id';
      const known = ids.get(id) ?? `${kind}-${ids.size + 1}`;
      ids.set(id, known);
      return known;
    });
  return JSON.parse(text);
}
