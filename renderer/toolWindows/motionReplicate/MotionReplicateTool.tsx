/*
 * Supplies the settings for making a pictured person move like a film: the number of people, the
 * resolution and the frame ratio. They are held here as state and handed to `SourceFilmTool` as
 * `choices`, together with the bridge calls for a single film and for a batch. That component
 * calls back for the fields and says whether they are disabled.
 */
import { useState } from 'react';
import {
  MOTION_REPLICATE_MAX_SEGMENT_SEC,
  MOTION_REPLICATE_PROJECT_ID,
  MOTION_REPLICATE_TASK_LABEL,
} from '../../../common/generation';
import { MOTION_REPLICATE_MODEL } from '../../../common/settings';
import type { AspectRatio, Resolution } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { FRAME_RATIOS, Pills } from '../../panels';
import { FieldGroup } from '../../widgets';
import { SourceFilmTool } from '../videoTools';

/**
 * Must run from 1 without gaps, because the selected pill is found by position: 3 people reads
 * index 2, which is '3'.
 */
const PEOPLE = ['1', '2', '3', '4', '5'] as const;
/**
 * `satisfies` checks the entries against `Resolution` but keeps the narrow literal types, so the
 * pills can offer just these two.
 */
const RESOLUTIONS = ['720p', '480p'] as const satisfies readonly Resolution[];

/** A person in a picture moves like the people in a film. */
export function MotionReplicateTool() {
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.motionReplicate.${key}`);
  const [number, setNumber] = useState(1);
  // Typed wider than the list of pills. The `find` below narrows it again, and a resolution
  // outside the list would leave no pill selected.
  const [resolution, setResolution] = useState<Resolution>('720p');
  const [ratio, setRatio] = useState<AspectRatio>('9:16');
  return (
    <SourceFilmTool
      route="motion-replicate"
      taskLabel={MOTION_REPLICATE_TASK_LABEL}
      texts="tools.motionReplicate"
      model={MOTION_REPLICATE_MODEL}
      maxSegmentSec={MOTION_REPLICATE_MAX_SEGMENT_SEC}
      choices={{ number, resolution, ratio, projectId: MOTION_REPLICATE_PROJECT_ID }}
      generate={appBridge.motionReplicate.generate}
      generateBatch={appBridge.motionReplicate.generateBatch}
      fields={({ disabled }) => (
        <>
          <FieldGroup label={text('people')}>
            <Pills
              label={text('people')}
              options={PEOPLE.map((value) => ({ value, label: value, disabled }))}
              value={PEOPLE[number - 1]}
              onChange={(value) => setNumber(Number(value))}
            />
          </FieldGroup>
          <FieldGroup label={text('resolution')}>
            <Pills
              label={text('resolution')}
              options={RESOLUTIONS.map((value) => ({ value, label: value, disabled }))}
              value={RESOLUTIONS.find((value) => value === resolution)}
              onChange={(value) => setResolution(value)}
            />
          </FieldGroup>
          <FieldGroup label={text('ratio')}>
            <Pills
              isTall
              label={text('ratio')}
              options={FRAME_RATIOS.map((option) => ({ ...option, disabled }))}
              value={ratio}
              onChange={(value) => setRatio(value)}
            />
          </FieldGroup>
        </>
      )}
    />
  );
}
