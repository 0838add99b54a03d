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
    const refused = orders.filter(({ answer }) => answer.success !== true);
    const reasons = refused.map(({ arguments: given, answer }) => `\n- ${given.nodeId}：${answer.error}`);
    return say(`已提交 ${orders.length - refused.length} 个素材，正在生成。${reasons.join('')}`);
  }
  const open = [...talk.wish.matchAll(/^- (\w+) (\S+) \(/gm)];
  const toolCalls = open.flatMap(([, type = '', nodeId]) =>
    TOOLS[type] ? { name: TOOLS[type], arguments: { nodeId } } : [],
  );
  return toolCalls.length > 0 ? { toolCalls } : say('画布上没有待生成的素材。');
}
