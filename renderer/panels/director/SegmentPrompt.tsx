/*
 * Draws the prompt field for the chosen segment. usePrompt holds the typed text and reports
 * changes through a callback, which adds the segment's id before handing them to the owner. With
 * no segment the field is disabled and the callback does nothing, so no edit goes out without an
 * id.
 */
import { containsPipe, type DirectorMainSegment } from '../../../common/generation';
import { useTranslation } from '../../language';
import { TextArea } from '../../widgets';
import { FormLabel, usePrompt } from '../fields';

interface SegmentPromptProps {
  /** None where a sound is chosen, or nothing. */
  segment: DirectorMainSegment | undefined;
  onChange(segmentId: string, prompt: string): void;
}

/** What one segment should show. */
export function SegmentPrompt({ segment, onChange }: SegmentPromptProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { typed, change, sign } = usePrompt(
    segment?.prompt ?? '',
    (prompt) => segment && onChange(segment.id, prompt),
  );
  // Looks at the typed text, not at segment.prompt, so the alert follows what the field shows.
  const hasPipe = containsPipe(typed);
  return (
    <div className="director-dock__prompt">
      <FormLabel sign={sign}>{text('segmentPrompt')}</FormLabel>
      <TextArea
        rows={3}
        aria-label={text('segmentPrompt')}
        aria-invalid={hasPipe || undefined}
        disabled={!segment}
        value={typed}
        placeholder={text(segment ? 'segmentPromptPlaceholder' : 'selectSegmentHint')}
        onChange={({ target }) => change(target.value)}
      />
      {hasPipe && <p role="alert">{text('promptContainsPipe')}</p>}
    </div>
  );
}
