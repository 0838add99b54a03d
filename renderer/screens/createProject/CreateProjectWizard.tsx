import { type ComponentType, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { projectRoutes, useProjectStore, useSettingsStore } from '../../stores';
import { Button, Dialog, Notice, Spinner, useIsMounted, useToastStore } from '../../widgets';
import { beginDraft, hasOwnWork, type ProjectDraft, withChanges, withProjectType } from './ProjectDraft';
import type { StepProps } from './StepProps';
import { DetailsStep } from './steps/DetailsStep';
import { MediaStep } from './steps/MediaStep';
import { ProjectTypeStep } from './steps/ProjectTypeStep';
import { SeriesStep } from './steps/SeriesStep';
import { ShortDramaDetailsStep } from './steps/ShortDramaDetailsStep';
import { TvcOptionalStep } from './steps/TvcOptionalStep';
import { TvcRequiredStep } from './steps/TvcRequiredStep';
import { BriefConfirmStep } from './steps/viralReplicate/BriefConfirmStep';
import { ViralReplicateDetailsStep } from './steps/viralReplicate/ViralReplicateDetailsStep';
import { ViralReplicateVudeziStep } from './steps/viralReplicate/ViralReplicateVudeziStep';
import { submitCreateProject } from './submitCreateProject';
import { WizardProgress } from './WizardProgress';
import { isStepComplete, resolveWizardStep, type WizardStepId, wizardStepCount } from './wizardSteps';
import './CreateProjectWizard.css';

/** The screens between the choice of a type and the new project. */
const SCREENS: Record<Exclude<WizardStepId, 'type'>, ComponentType<StepProps>> = {
  series: SeriesStep,
  details: DetailsStep,
  media: MediaStep,
  'tvc-required': TvcRequiredStep,
  'tvc-optional': TvcOptionalStep,
  'viral-replicate-vudezi': ViralReplicateVudeziStep,
  'viral-replicate-details': ViralReplicateDetailsStep,
  'brief-confirm': BriefConfirmStep,
  'short-drama-details': ShortDramaDetailsStep,
};

/** Asks for a new project step by step, makes it and opens it. Nothing is written before the last step. */
export function CreateProjectWizard({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [draft, setDraft] = useDraftWithInspiration();
  const [step, setStep] = useState(1);
  const [stepDirection, setStepDirection] = useState<'forward' | 'back'>('forward');
  const [isSubmitting, setIsSubmitting] = useState(false);
  const [error, setError] = useState<string>();
  const [isLeaving, setLeaving] = useState(false);
  const isOpen = useIsMounted();

  const { projectType, confirmBriefBeforeGenerate } = draft;
  const stepId = resolveWizardStep(step, projectType, confirmBriefBeforeGenerate);
  const total = wizardStepCount(projectType, confirmBriefBeforeGenerate);
  const isLast = step === total;
  const Screen = stepId === 'type' ? undefined : SCREENS[stepId];
  const change = (changes: Partial<ProjectDraft>) => setDraft((last) => withChanges(last, changes));

  function move(towards: 'forward' | 'back') {
    setStepDirection(towards);
    setStep(towards === 'forward' ? step + 1 : step - 1);
    setError(undefined);
  }

  async function submit() {
    setIsSubmitting(true);
    setError(undefined);
    try {
      const project = await submitCreateProject(draft);
      navigate(projectRoutes.overview(project.id));
      // The user may have closed this wizard meanwhile, and be at work in the next.
      if (isOpen.current) onClose();
    } catch (failure) {
      const message = messageOf(failure, t('createProject.createFailed'));
      if (isOpen.current) setError(message);
      else useToastStore.getState().addToast({ message });
    } finally {
      setIsSubmitting(false);
    }
  }

  const canGoOn = !isSubmitting && isStepComplete(stepId, draft);
  function goOn() {
    if (!canGoOn) return;
    if (isLast) void submit();
    else move('forward');
  }

  return (
    <Dialog
      width={720}
      // Once it is being made, the project comes without the wizard too.
      onClose={() => (hasOwnWork(draft) && !isSubmitting ? setLeaving(true) : onClose())}
      title={
        <span className="create-project-wizard__head">
          <span className="tl-visually-hidden">{t('projects.createProject')}</span>
          <WizardProgress step={step} total={total} />
          <span role="status">
            <span key={step} className="create-project-wizard__count">
              {t('createProject.step', { current: step, total })}
            </span>
          </span>
        </span>
      }
      footer={
        <>
          {step > 1 && (
            <Button
              size="large"
              className="create-project-wizard__back"
              disabled={isSubmitting}
              onClick={() => move('back')}
            >
              {t('createProject.back')}
            </Button>
          )}
          <Button
            tone="primary"
            size="large"
            disabled={!canGoOn}
            // The second half of a double click is not meant for the next step, least of all to end it.
            onClick={({ detail }) => detail !== 2 && goOn()}
          >
            {isSubmitting && <Spinner />}
            {t(`createProject.${isSubmitting ? 'creating' : isLast ? 'create' : 'next'}`)}
          </Button>
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the fields in it */}
      <div
        key={step}
        ref={takeFocus}
        className="create-project-wizard__body"
        onKeyDown={(event) => {
          if (event.repeat || !isEnterToGoOn(event.nativeEvent)) return;
          event.preventDefault();
          goOn();
        }}
      >
        <fieldset
          disabled={isSubmitting}
          className={`create-project-wizard__step create-project-wizard__step--enter-${stepDirection}`}
        >
          {stepId === 'type' && (
            <ProjectTypeStep
              projectType={projectType}
              onChoose={(type) => setDraft((last) => withProjectType(last, type))}
            />
          )}
          {Screen && <Screen draft={draft} change={change} />}
          {error && (
            <div ref={scrollIntoView}>
              <Notice tone="danger">{error}</Notice>
            </div>
          )}
        </fieldset>
      </div>
      {isLeaving && <LeaveDialog onStay={() => setLeaving(false)} onLeave={onClose} />}
    </Dialog>
  );
}

function LeaveDialog({ onStay, onLeave }: { onStay: () => void; onLeave: () => void }) {
  const { t } = useTranslation();
  return (
    <Dialog
      title={t('createProject.leaveTitle')}
      width={380}
      onClose={onStay}
      footer={
        <>
          <Button tone="danger" onClick={onLeave}>
            {t('createProject.leave')}
          </Button>
          <Button onClick={onStay}>{t('createProject.stay')}</Button>
        </>
      }
    >
      <p className="tl-dialog__text">{t('createProject.leaveText')}</p>
    </Dialog>
  );
}

/**
 * Enter leads on from a line of text and from a choice that is made; on another choice it makes that one. In a longer
 * text it is a new line, and needs Ctrl or Cmd.
 */
function isEnterToGoOn({ key, isComposing, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
  if (key !== 'Enter' || isComposing || !(target instanceof HTMLElement)) return false;
  if (target.matches('textarea')) return ctrlKey || metaKey;
  if (target.matches('[role="radio"][aria-checked="false"]')) target.click();
  return target.matches('input:not([type="file"]), [role="radio"][aria-checked="true"]');
}

/** A step that was reached by a key of the one before: what had the focus is gone. */
function takeFocus(body: HTMLElement | null): void {
  const focused = document.activeElement;
  if (!body || body.contains(focused) || focused?.matches('button')) return;
  const first = body.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]');
  (first ?? body.querySelector<HTMLElement>('[role="radio"], textarea, input'))?.focus();
}

/** A long step may be scrolled to its start. */
function scrollIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}

/** The draft; a topic handed over by the inspiration reader becomes its description, also while it is open. */
function useDraftWithInspiration() {
  const [draft, setDraft] = useState(() =>
    beginDraft(useSettingsStore.getState().settings?.defaultResolution),
  );
  const topic = useProjectStore((state) => state.inspirationTopic);
  useEffect(() => {
    if (!topic) return;
    setDraft((last) => ({ ...last, description: topic }));
    useProjectStore.getState().setInspirationTopic(null);
  }, [topic]);
  return [draft, setDraft] as const;
}
