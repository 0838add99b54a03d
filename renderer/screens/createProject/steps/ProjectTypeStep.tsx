/*
 * Shows the project types as cards, in the order of PROJECT_TYPE_OPTIONS, and passes the chosen
 * one to the caller.
 */
import { PROJECT_TYPE_OPTIONS } from '../../../../common/createProject';
import type { ProjectType } from '../../../../common/project';
import { useTranslation } from '../../../language';
import { getProjectTypeLabelKey } from '../../../stores';
import { PROJECT_TYPE_ICONS } from '../../../widgets';
import { RadioCards } from '../controls/RadioCards';
import { StepHeading } from '../controls/StepHeading';

interface ProjectTypeStepProps {
  projectType: ProjectType | undefined;
  /**
   * Runs for the type that is chosen already too, as RadioCards reports each click.
   */
  onChoose: (type: ProjectType) => void;
}

/**
 * A type's description is found under its label's key with "Desc" behind it, so a new type needs
 * both texts, besides an icon.
 */
export function ProjectTypeStep({ projectType, onChoose }: ProjectTypeStepProps) {
  const { t } = useTranslation();
  return (
    <>
      <StepHeading title={t('createProject.selectType')} text={t('createProject.selectTypeDesc')} />
      <RadioCards
        label={t('createProject.selectType')}
        value={projectType}
        onChoose={onChoose}
        cards={PROJECT_TYPE_OPTIONS.map((type) => ({
          id: type,
          label: t(`${getProjectTypeLabelKey(type)}`),
          text: t(`${getProjectTypeLabelKey(type)}Desc`),
          icon: PROJECT_TYPE_ICONS[type],
          className: `project-type-tone--${type}`,
        }))}
      />
    </>
  );
}
