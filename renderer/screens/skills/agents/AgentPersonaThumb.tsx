/*
 * Shows an agent's picture, with a question mark in its place once the picture has failed to load.
 */
import { useState } from 'react';
import { getAgentPersona } from './agentPersonas';

/** The portrait of an agent; its name stands beside it. */
export function AgentPersonaThumb({ agentId, size = 72 }: { agentId: string; size?: number }) {
  const [isBroken, setBroken] = useState(false);
  // The frame is lower than it is wide by the share to be cut: 72 wide with a ratio of 0.18 gives
  // 72 × 0.82, rounded to 59.
  const { portrait, cropBottomRatio } = getAgentPersona(agentId);
  return (
    <span
      className="agent-portrait"
      style={{ width: size, height: Math.round(size * (1 - cropBottomRatio)) }}
      aria-hidden
    >
      {isBroken ? (
        '?'
      ) : (
        <img src={portrait} width={size} alt="" draggable={false} onError={() => setBroken(true)} />
      )}
    </span>
  );
}
