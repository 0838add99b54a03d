import { type CanvasNode, readOpenCanvas } from '../../../common/canvas';
import type { ChatReply } from '../gateway';
import { folderOf } from './planners';
import { readFiles, say, type Talk } from './Talk';

const TOOLS: Record<string, { tool: string; argumentsOf(data: CanvasNode['data']): object }> = {
  aiImage: { tool: 'generate_image', argumentsOf: ({ prompt, size }) => ({ prompt, size }) },
  aiVideo: { tool: 'generate_video', argumentsOf: ({ prompt }) => ({ prompt }) },
  aiAudio: { tool: 'generate_audio', argumentsOf: ({ prompt }) => ({ input: prompt }) },
  aiSfx: { tool: 'generate_sfx', argumentsOf: ({ prompt }) => ({ prompt }) },
};

/** Orders what the canvas still lacks, pictures first, all in one breath. */
export function orderAssets(talk: Talk): ChatReply {
  const path = `${folderOf(talk)}canvas.json`;
  const orders = talk.calls.filter(({ name }) => name.startsWith('generate_'));
  if (orders.length > 0) {
    const refused = orders.filter(({ answer }) => answer.success !== true);
    const reasons = refused.map(({ arguments: given, answer }) => `\n- ${given.nodeId}：${answer.error}`);
    return say(`已提交 ${orders.length - refused.length} 个素材，正在生成。${reasons.join('')}`);
  }
  if (!talk.last('workspace_read_file')) return readFiles(path);
  const canvas = talk.read(path);
  if (!canvas) return say(`读不到画布 ${path}，没有提交任何素材。`);
  const { nodes } = readOpenCanvas(canvas);
  const due = nodes.filter(
    ({ type, data }) => TOOLS[type] && ['idle', 'error'].includes(String(data.status)),
  );
  if (due.length === 0) return say('画布上没有待生成的素材。');
  const order = Object.keys(TOOLS);
  const toolCalls = due
    .toSorted((a, b) => order.indexOf(a.type) - order.indexOf(b.type))
    .map(({ id, type, data }) => {
      const { tool, argumentsOf } = TOOLS[type]!;
      return { name: tool, arguments: { nodeId: id, ...argumentsOf(data) } };
    });
  return { toolCalls };
}
