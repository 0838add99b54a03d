/*
 * Shows the form for editing a film and hands its choices to `SourceFilmTool`, which gets the two
 * generate calls of the bridge. The length of the result starts from that of the source until the
 * user types one. When the film is worked on in parts, the length field is hidden and its value no
 * longer decides whether the form is valid.
 */
import { useState } from 'react';
import {
  AI_VIDEO_EDIT_MAX_SEGMENT_SEC,
  AI_VIDEO_EDIT_MAX_TIME_SEC,
  AI_VIDEO_EDIT_MIN_TIME_SEC,
  AI_VIDEO_EDIT_NOISE_RANGE,
  AI_VIDEO_EDIT_PROJECT_ID,
  AI_VIDEO_EDIT_TASK_LABEL,
  clampAiVideoEditTime,
} from '../../../common/generation';
import { AI_VIDEO_EDIT_MODEL } from '../../../common/settings';
import { useTranslation } from '../../language';
import { TrackSlider } from '../../panels';
import { Button, Field, FieldGroup, Input } from '../../widgets';
import { SourceFilmTool } from '../videoTools';
import './AiVideoEditTool.css';

/**
 * Shown before a source is known, and also sent in place of a length that is out of range.
 */
const DEFAULT_TIME_SEC = 5;
const DEFAULT_NOISE = 1;

/** A film is changed by a sentence and a picture. */
export function AiVideoEditTool() {
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.aiVideoEdit.${key}`);
  // Kept as text, so that the field can be empty or half typed. The number is worked out on each
  // render.
  const [time, setTime] = useState(String(DEFAULT_TIME_SEC));
  // Turns true with the first typing and stays so: from then on a new source leaves the length
  // alone.
  const [isTimeTouched, setTimeTouched] = useState(false);
  const [noise, setNoise] = useState(DEFAULT_NOISE);
  const [isAdvancedOpen, setAdvancedOpen] = useState(false);
  const seconds = Number(time);
  // Text that is no number gives NaN, which fails both comparisons. The range is checked before
  // rounding, so an accepted 7.4 is sent as 7.
  const isTime = seconds >= AI_VIDEO_EDIT_MIN_TIME_SEC && seconds <= AI_VIDEO_EDIT_MAX_TIME_SEC;

  // In parts the form is valid whatever the hidden field holds. If that is out of range, the
  // choices still carry the default of 5 seconds, so they never hold NaN.
  return (
    <SourceFilmTool
      route="ai-video-edit"
      taskLabel={AI_VIDEO_EDIT_TASK_LABEL}
      texts="tools.aiVideoEdit"
      model={AI_VIDEO_EDIT_MODEL}
      maxSegmentSec={AI_VIDEO_EDIT_MAX_SEGMENT_SEC}
      // Parts have the length of their source.
      choices={{
        time: isTime ? Math.round(seconds) : DEFAULT_TIME_SEC,
        noise,
        projectId: AI_VIDEO_EDIT_PROJECT_ID,
      }}
      isValid={(isInParts) => isInParts || isTime}
      onSource={(length) => {
        // The length of a source may lie outside the permitted range, so it is clamped before it
        // fills the field.
        if (!isTimeTouched) setTime(String(clampAiVideoEditTime(length)));
      }}
      generate={appBridge.aiVideoEdit.generate}
      generateBatch={appBridge.aiVideoEdit.generateBatch}
      fields={({ disabled, isInParts }) => (
        <>
          {!isInParts && (
            <Field label={text('time')}>
              <Input
                type="number"
                min={AI_VIDEO_EDIT_MIN_TIME_SEC}
                max={AI_VIDEO_EDIT_MAX_TIME_SEC}
                step={1}
                value={time}
                disabled={disabled}
                aria-invalid={!isTime || undefined}
                onChange={({ target }) => {
                  setTime(target.value);
                  setTimeTouched(true);
                }}
              />
            </Field>
          )}
          <Button
            tone="quiet"
            aria-expanded={isAdvancedOpen}
            disabled={disabled}
            onClick={() => setAdvancedOpen(!isAdvancedOpen)}
          >
            {text(isAdvancedOpen ? 'hideAdvanced' : 'showAdvanced')}
          </Button>
          {isAdvancedOpen && (
            <FieldGroup label={text('noise')}>
              <span className="edit-noise">
                <TrackSlider
                  label={text('noise')}
                  {...AI_VIDEO_EDIT_NOISE_RANGE}
                  step={0.1}
                  value={noise}
                  text={noise.toFixed(1)}
                  disabled={disabled}
                  onChange={setNoise}
                />
                <output className="tl-figures">{noise.toFixed(1)}</output>
              </span>
            </FieldGroup>
          )}
        </>
      )}
    />
  );
}
