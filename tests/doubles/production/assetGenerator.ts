/*
 * Answers for the model that orders media. The first round turns the open nodes listed in the wish
 * into one tool call each; once such calls stand in the talk, the next round reports how many were
 * accepted.
 */
import type { ChatReply } from '../gateway';
import { say, type Talk } from './Talk';

const TOOLS: Record<string, string> = {
  aiImage: 'generate_image',
  aiVideo: 'generate_video',
  aiAudio: 'generate_audio',
  aiSfx: 'generate_sfx',
};

/** Orders the nodes that it is told are open, all in one breath: their ids are enough. */
export function orderAssets(talk: Talk): ChatReply {
  const orders = talk.calls.filter(({ name }) => name.startsWith('generate_'));
  if (orders.length > 0) {
    // Only a plain `success: true` counts as ordered, so an answer that could not be parsed is
    // listed as refused.
    const refused = orders.filter(({ answer }) => answer.success !== true);
    const reasons = refused.map(({ arguments: given, answer }) => `\n- ${given.nodeId}：${answer.error}`);
    const count = orders.length - refused.length;
    const told = talk.inWords(`已提交 ${count} 个素材，正在生成。`, `${count} media are ordered.`);
    return say(told + reasons.join(''));
  }
  const open = [...talk.wish.matchAll(/^- (\w+) (\S+) \(/gm)];
  // A node type without a tool here is dropped, as is a line that lacks the " (" after its id.
  const toolCalls = open.flatMap(([, type = '', nodeId]) =>
    TOOLS[type] ? { name: TOOLS[type], arguments: { nodeId } } : [],
  );
  return toolCalls.length > 0
    ? { toolCalls }
    : say(talk.inWords('画布上没有待生成的素材。', 'Nothing on the canvas waits to be made.'));
}
