import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { LIP_SYNC_MODEL, MODEL_SETTING_TYPES } from '../../../common/settings';
import type { ChatReply, ChatRequest, GatewayDouble } from '../gateway';
import type { HostedDouble } from '../hosted/HostedDouble';
import { orderAssets } from './assetGenerator';
import { buildGraph } from './graphBuilder';
import { createMakers, type MediaOptions } from './makers';
import { direct } from './orchestrator';
import { plan } from './planners';
import { Talk } from './Talk';
import { cut } from './videoEditor';
import { fillSong, writeArticleStep, writeDigest, writeText } from './writers';

/** What the user has chosen in the settings. */
const MODELS = {
  chatModel: 'chat-1',
  imageModel: 'image-1',
  videoModel: 'video-1',
  ttsModel: 'speech-1',
  sfxModel: 'woosh',
};

/**
 * Has the gateway's models make whole productions: each request is answered by what it says, so a user may ask, refuse
 * and change things on the way. Replies that a test has scripted go first. Call it before the program starts.
 */
export function playProductions(
  { gateway, home }: { gateway: GatewayDouble; home: string },
  options: MediaOptions = {},
): void {
  gateway.chat.fallback = answer;
  gateway.makers = createMakers(options);
  const file = join(home, '.tessaloom', 'settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(file, JSON.stringify({ ...settings, newApi: { ...settings.newApi, ...MODELS } }));
}

/** Lists the models for those who sign in. The one that has a photo speak is found there alone. */
export function offerModels(hosted: HostedDouble): void {
  const chosen = Object.entries(MODELS).map(([key, id]) => [
    id,
    MODEL_SETTING_TYPES[key as keyof typeof MODELS],
  ]);
  const rows = [...chosen, [LIP_SYNC_MODEL, 'video']].map(([id, type], at) => ({
    model_id: id,
    display_name: id,
    type,
    tags: [],
    sort_order: at,
    enabled: true,
  }));
  hosted.table('ai_models').set(rows);
}

/** Agents are told apart by what they can do. */
function answer(request: ChatRequest): ChatReply {
  const talk = new Talk(request);
  if (/prompt architect for the music model/.test(talk.system)) return fillSong(talk);
  if (/^共 \d+ 篇文章：/.test(talk.wish)) return writeDigest(talk);
  if (talk.offers('agent-researcher')) return direct(talk);
  if (/正文直接写在回复里/.test(talk.wish)) return writeArticleStep(talk);
  const [, step] = /primitive=(\w+)/.exec(talk.describes('commit_plan_artifact')) ?? [];
  if (step) return plan(step, talk);
  if (talk.offers('generate_image')) return orderAssets(talk);
  if (talk.offers('zeravuraru_edit')) return cut(talk);
  if (talk.offers('write_canvas_json')) return buildGraph(talk);
  return writeText(request);
}
