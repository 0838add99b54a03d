import { useState } from 'react';
import { getStagePersona, isPersonaActive, normalizePersonaStatus } from './stagePersonas';
import './PipelinePersona.css';

interface PipelinePersonaProps {
  stageId: string;
  /** A sign for a stage without a picture. */
  fallbackIcon?: string;
  /** The status of the stage's step. */
  nodeStatus: string;
  size?: number;
}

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
  const status = normalizePersonaStatus(nodeStatus);
  const { active, idle } = persona.animationProfile;
  return (
    <span
      className="persona"
      data-status={status}
      style={{ width: size, height: size * (1 - persona.cropBottomRatio) }}
    >
      <span className={`persona__overlay ${isPersonaActive(status) ? active : idle}`} />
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
