/*
 * Draws the form that a breakdown is started from: goals, vision model, and whether to run in the
 * background. The wish and the model live with the caller; each control only reports a change, and
 * the new value comes back through the props. For a long film the checkbox gives way to a hint, so
 * no choice is offered there.
 */
import { VUDEZI_GOALS, type VudeziGoal, WIZARD_VUDEZI_MAX_DURATION_SEC } from '../../../common/breakdown';
import { useTranslation } from '../../language';
import { Pills } from '../../panels';
import { useNodeModelSelection } from '../../stores';
import { Button, Checkbox, FieldGroup, ModelCombobox } from '../../widgets';

/** What the user wants to know of the film. */
export interface VudeziWish {
  goals: readonly VudeziGoal[];
  isBackground: boolean;
}

interface VudeziFieldsProps {
  /**
   * Takes just the fields that changed. The caller has to merge them into the current wish, or a
   * change of goals would lose `isBackground`.
   */
  wish: VudeziWish;
  onWish: (changes: Partial<VudeziWish>) => void;
  model: string;
  onModel: (model: string) => void;
  /** It goes to the background by itself. */
  isLong: boolean;
  onStart: () => void;
}

export function VudeziFields({ wish, onWish, model, onModel, isLong, onStart }: VudeziFieldsProps) {
  const { t } = useTranslation();
  // Builds a new list and leaves the one in the props alone. From [a, b], pressing a gives [b],
  // and pressing it again gives [b, a]: the order is that of the presses, not of VUDEZI_GOALS.
  const toggle = (goal: VudeziGoal) =>
    wish.goals.includes(goal) ? wish.goals.filter((other) => other !== goal) : [...wish.goals, goal];
  return (
    <>
      <div className="goal-pills">
        <Pills
          label={t('vudezi.goals')}
          options={VUDEZI_GOALS.map((goal) => ({ value: goal, label: t(`vudezi.goal.${goal}`) }))}
          value={wish.goals}
          onChange={(goal) => onWish({ goals: toggle(goal) })}
        />
      </div>
      <VisionModel model={model} onModel={onModel} />
      {isLong ? (
        <p className="breakdown-hint">
          {t('vudezi.longVideoBackgroundHint', { sec: WIZARD_VUDEZI_MAX_DURATION_SEC })}
        </p>
      ) : (
        <div className="background-run">
          <Checkbox
            checked={wish.isBackground}
            onChange={(isBackground) => onWish({ isBackground })}
            label={t('vudezi.runInBackground')}
          />
        </div>
      )}
      <Button tone="primary" size="main" onClick={onStart}>
        {t('vudezi.start')}
      </Button>
    </>
  );
}

function VisionModel({ model, onModel }: Pick<VudeziFieldsProps, 'model' | 'onModel'>) {
  const { t } = useTranslation();
  const choice = useNodeModelSelection({
    type: 'vision',
    model,
    onUpdate: (change) => onModel(change.model),
  });
  const { value, onChange, models, modelsLoading, modelsError, needsSignIn } = choice;
  // Needing to sign in comes before any load error. The error shows only when there are no models;
  // with a list to choose from, the hint is false.
  const hint = needsSignIn ? t('vudezi.signIn') : models.length === 0 && modelsError;
  return (
    <FieldGroup label={t('vudezi.model')} hint={hint}>
      <ModelCombobox
        value={value}
        onChange={onChange}
        models={models}
        loading={modelsLoading}
        label={t('vudezi.model')}
      />
    </FieldGroup>
  );
}
