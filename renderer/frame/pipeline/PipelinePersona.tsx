import { useState } from 'react';
import { getStagePersona } from './stagePersonas';
import './PipelinePersona.css';

interface PipelinePersonaProps {
  stageId: string;
  /** A sign for a stage without a picture. */
  fallbackIcon?: string;
  /** The status of the stage's step. */
  nodeStatus: string;
  size?: number;
}

const ACTIVE_STATUSES = ['running', 'paused', 'error'];

/** The picture of whoever works a stage, lit while they do. */
export function PipelinePersona({ stageId, fallbackIcon, nodeStatus, size = 96 }: PipelinePersonaProps) {
  const [isBroken, setBroken] = useState(false);
  const persona = getStagePersona(stageId);
  if (!persona || isBroken) {
    return (
      <span className="persona persona--sign" style={{ width: size, height: size }} aria-hidden>
        {fallbackIcon || '?'}
      </span>
    );
  }
  const look = ACTIVE_STATUSES.includes(nodeStatus) ? persona.active : persona.idle;
  return (
    <span
      className="persona"
      data-status={nodeStatus}
      style={{ width: size, height: size * (1 - persona.cropBottomRatio) }}
    >
      <span className={`persona__overlay ${look}`} />
      <img
        src={persona.imageSrc}
        width={size}
        height={size}
        alt=""
        draggable={false}
        onError={() => setBroken(true)}
      />
    </span>
  );
}
