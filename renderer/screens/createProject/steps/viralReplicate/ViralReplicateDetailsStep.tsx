/*
 * Asks for topic, description and aspect ratio of the new film beneath a preview of the brief it
 * follows. The two boxes steer what comes later: one adds the 'brief-confirm' step to the wizard,
 * the other settles whether the optimizations of the brief are adopted. Edits go to the draft
 * through change.
 */
import { ASPECT_RATIOS } from '../../../../../common/visualSpec';
import { useTranslation } from '../../../../language';
import { Checkbox } from '../../../../widgets';
import { AspectRatioGroup } from '../../controls/AspectRatioGroup';
import { DescriptionField } from '../../controls/DescriptionField';
import { StepHeading } from '../../controls/StepHeading';
import { TopicField } from '../../controls/TopicField';
import { withAdopted } from '../../ProjectDraft';
import type { StepProps } from '../../StepProps';
import { VudeziBriefPreview } from './VudeziBriefPreview';

/** What the new film is about; its structure is that of the reference. */
export function ViralReplicateDetailsStep({ draft, change }: StepProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  const { vudeziBrief, reportMarkdown } = draft;
  // Choosing a ratio also sets ratioFrom to 'user', which marks it as the user's own choice. The
  // box for optimizations patches its flag and the brief in one change, so that the two can't
  // disagree. Without a brief the spread adds nothing and only the flag is set.
  return (
    <>
      <StepHeading title={text('detailsStep.title')} text={text('detailsStep.desc')} />
      {vudeziBrief && <VudeziBriefPreview brief={vudeziBrief} report={reportMarkdown} />}
      <TopicField draft={draft} change={change} />
      <DescriptionField draft={draft} change={change} />
      <AspectRatioGroup
        label={t('createProject.aspectRatio')}
        hint={`${t('createProject.aspectRatioHint')} · ${text('aspectRatioInferred')}`}
        ratios={ASPECT_RATIOS}
        value={draft.aspectRatio}
        onChange={(aspectRatio) => change({ aspectRatio, ratioFrom: 'user' })}
      />
      <div className="vudezi-step__boxes">
        <Checkbox
          checked={draft.confirmBriefBeforeGenerate}
          onChange={(confirmBriefBeforeGenerate) => change({ confirmBriefBeforeGenerate })}
          label={text('confirmBrief')}
        />
        <Checkbox
          checked={draft.adoptOptimizations}
          onChange={(adoptOptimizations) =>
            change({
              adoptOptimizations,
              ...(vudeziBrief && { vudeziBrief: withAdopted(vudeziBrief, adoptOptimizations) }),
            })
          }
          label={text('adoptOptimizations')}
        />
      </div>
    </>
  );
}
