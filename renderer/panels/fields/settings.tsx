import type { ReactNode } from 'react';
import type { ModelType } from '../../../common/settings';
import { useTranslation } from '../../language';
import { useNodeModelSelection } from '../../stores';
import { joinClassNames, ModelCombobox, Notice } from '../../widgets';
import './fields.css';

/** The lines of a form that hold its smaller choices. */
export function Settings({ children }: { children: ReactNode }) {
  return <section className="node-settings">{children}</section>;
}

/** One of them: its name at the left. The control itself has the name too, for those who do not see it. */
export function Setting({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="node-setting">
      <span className="node-setting__name">{label}</span>
      <div>{children}</div>
    </div>
  );
}

interface PillsProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: ReactNode; icon?: ReactNode; disabled?: boolean }[];
  /** None is marked when it is not among them. A list marks several. */
  value: Value | readonly Value[] | undefined;
  onChange(value: Value): void;
  /** Icons stand over the words, all in one line. */
  isTall?: boolean;
  /** At the end of the line. */
  aside?: ReactNode;
}

/** A few choices, all in sight. */
export function Pills<Value extends string>(props: PillsProps<Value>) {
  const { label, options, value, onChange, isTall, aside } = props;
  const marked = [value].flat();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend
    <div
      className={joinClassNames('node-pills', isTall && 'node-pills--tall')}
      role="group"
      aria-label={label}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={marked.includes(option.value)}
          disabled={option.disabled}
          onClick={() => onChange(option.value)}
        >
          {option.icon}
          {option.label}
        </button>
      ))}
      {aside && <span className="node-pills__aside">{aside}</span>}
    </div>
  );
}

interface ModelSettingProps {
  type: ModelType;
  model: string | undefined;
  onUpdate(patch: { model: string }): void;
  label: string;
  /** The one model of the list that can do the work. */
  only?: string;
}

/** The model of a node, from the gateway's list of its type. A node without one is given the default. */
export function ModelSetting({ type, model, onUpdate, label, only }: ModelSettingProps) {
  const { t } = useTranslation();
  const choice = useNodeModelSelection({ type, only, model, onUpdate });
  const { value, onChange, models, isWithdrawn, modelsLoading, modelsError, needsSignIn } = choice;
  const problem = needsSignIn ? t('settings.models.loginRequired') : models.length === 0 && modelsError;
  return (
    <Setting label={label}>
      <ModelCombobox
        value={value}
        onChange={onChange}
        models={models}
        loading={modelsLoading}
        label={label}
      />
      {isWithdrawn && <Notice tone="warning">{t('canvas.modelWithdrawn', { model: value })}</Notice>}
      {problem && <small className="node-setting__hint">{problem}</small>}
    </Setting>
  );
}
