/*
 * Shows the brief once more, with its report, or a notice in its place if the draft has none.
 * Nothing can be changed here, so change isn't taken from the props. A brief with a blank report
 * is still previewed, though hasBreakdown then keeps the user from going on.
 */
import { useTranslation } from '../../../../language';
import { Notice } from '../../../../widgets';
import { StepHeading } from '../../controls/StepHeading';
import type { StepProps } from '../../StepProps';
import { VudeziBriefPreview } from './VudeziBriefPreview';

/** A last look before the project is made. */
export function BriefConfirmStep({ draft: { vudeziBrief, reportMarkdown } }: StepProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  return (
    <>
      <StepHeading title={text('briefConfirm.title')} text={text('briefConfirm.desc')} />
      {vudeziBrief ? (
        <VudeziBriefPreview brief={vudeziBrief} report={reportMarkdown} />
      ) : (
        <Notice tone="danger">{text('briefMissing')}</Notice>
      )}
      <p className="vudezi-step__hint">{text('briefConfirm.hint')}</p>
    </>
  );
}
