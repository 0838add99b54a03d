import { estimateTokens } from '../memory/tokens';
import { makeShorter, pendingTokens, shortenResults } from '../memory/transcript';
import { type ModelPart, streamModelStep } from '../model/client';
import { GatewayError } from '../model/errors';
import { isTooLong, longestRequest, noteTooLong } from '../model/lengthLimits';
import { takesPictures } from '../model/pictures';
import { toWireMessages, type WireMessage, type WireTool, withoutPictures } from '../model/wire';
import { picturesIn } from './pictures';
import type { Turn } from './turn';

/** So much more goes than must, all at once: services reuse what begins as it did the last time. */
const SLACK = 0.1;

/**
 * The model's answer to the conversation as it stands. One that its service finds too long is sent once more, with less in
 * it: the refusal has cost nothing.
 */
export async function* askModel(turn: Turn, tools: readonly WireTool[]): AsyncGenerator<ModelPart> {
  const { endpoint, scope } = turn;
  for (let isShorter = false; ; isShorter = true) {
    const { sent, hasPictures } = writeMessages(turn);
    const request = {
      endpoint,
      messages: sent,
      hasPictures,
      tools: [...tools],
      jsonObject: turn.jsonObject,
      signal: scope.signal,
      patienceMs: scope.patienceMs,
      clock: scope.idle,
    };
    let hasBegun = false;
    try {
      for await (const part of streamModelStep(request)) {
        hasBegun ||= part.type === 'text' || part.type === 'call';
        yield part;
      }
      turn.jsonObject = request.jsonObject;
      turn.showsPictures &&= !hasPictures || request.hasPictures;
      return;
    } catch (error) {
      if (hasBegun || !isTooLong(error)) throw error;
      noteTooLong(endpoint, error, tokensOf(turn, tools));
      if (isShorter) throw tooLong(error);
      await makeRoom(turn);
    }
  }
}

/** The conversation as the model reads it, and as it can be stored. */
export function writeMessages(turn: Turn): {
  sent: WireMessage[];
  plain: WireMessage[];
  hasPictures: boolean;
} {
  const { state, endpoint, instructions } = turn;
  const pictures = picturesIn(state.transcript);
  const whole = toWireMessages(
    [{ role: 'system', text: instructions }, ...state.transcript],
    (call) => pictures.get(call) ?? [],
  );
  const plain = withoutPictures(whole);
  const hasPictures = pictures.size > 0 && turn.showsPictures && takesPictures(endpoint);
  const sent = hasPictures ? whole : plain;
  return { sent: instructions ? sent : sent.slice(1), plain, hasPictures };
}

/**
 * Before a model step: older messages make way when the conversation has grown too long. Where a service has told its
 * limit, all that goes out with it counts, too.
 */
export async function makeRoom(turn: Turn): Promise<void> {
  const { state, endpoint, config } = turn;
  await config.memory.makeRoom(turn);
  const most = longestRequest(endpoint);
  if (most === undefined) return;
  const excess = () => tokensOf(turn) - most;
  // An agent that forgets what it has done would do it again; what it has read it can read again.
  if (excess() > 0) shortenResults(state, excess() + most * SLACK);
  if (excess() > 0) await config.memory.makeRoom(turn, pendingTokens(state) - excess());
  if (excess() > 0) makeShorter(state, excess());
}

function tokensOf(turn: Turn, tools: readonly WireTool[] = turn.tools.wire): number {
  return estimateTokens(JSON.stringify([writeMessages(turn).plain, tools]));
}

function tooLong({ message, status, cause }: GatewayError): GatewayError {
  const text = `The conversation is too long for the model. ${message}`;
  return new GatewayError(text, { passing: false, status, cause });
}
