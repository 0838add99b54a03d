/*
 * Draws the inputs of the persona editor in three groups: personality, character and platform
 * templates. None of them holds state: values come down in `form`, and each edit goes up through
 * `onChange` as a partial form with just the changed fields. The parent must merge that part into
 * the form it holds and render again, or an input falls back to its old value. Long texts and tag
 * lists go through two shared helpers at the end. A half-typed tag is part of the form as well, so
 * that saving can still pick it up.
 */
import { Plus, X } from 'lucide-react';
import { PERSONA_PLATFORMS, PERSONA_TONES } from '../../../common/personas';
import { useTranslation } from '../../language';
import { Button, Field, FieldGroup, IconButton, Input, Select, TextArea, TextField } from '../../widgets';
import { TagList } from '../TagList';
import { type PersonaForm, withTag } from './personaForm';

/**
 * `onChange` takes only the fields that differ, never a whole form, so a group can't overwrite
 * what another group holds.
 */
interface FieldsProps {
  form: PersonaForm;
  onChange: (fields: Partial<PersonaForm>) => void;
}

/**
 * The tone options come from `PERSONA_TONES`, and their labels from keys built with the value, so
 * a new tone also needs a text under `persona.tones`.
 */
export function PersonalityFields({ form, onChange }: FieldsProps) {
  const { t } = useTranslation();
  return (
    <div className="persona-editor__fields">
      <FieldGroup label={t('persona.tone')}>
        <Select
          label={t('persona.tone')}
          value={form.tone}
          options={PERSONA_TONES.map((value) => ({ value, label: t(`persona.tones.${value}`) }))}
          onChange={(tone) => onChange({ tone })}
        />
      </FieldGroup>
      <TextField
        label={t('persona.greeting')}
        value={form.greeting}
        placeholder={t('persona.greeting')}
        onChange={(greeting) => onChange({ greeting })}
      />
      <TagField
        label={t('persona.traits')}
        placeholder={t('persona.addTrait')}
        tags={form.traits}
        typed={form.traitInput}
        onType={(traitInput) => onChange({ traitInput })}
        onChange={(traits) => onChange({ traits })}
      />
      <LongField
        label={t('persona.styleGuide')}
        value={form.styleGuide}
        onChange={(styleGuide) => onChange({ styleGuide })}
      />
    </div>
  );
}

export function CharacterFields({ form, onChange }: FieldsProps) {
  const { t } = useTranslation();
  return (
    <div className="persona-editor__fields">
      <LongField
        label={t('persona.appearance')}
        value={form.appearance}
        onChange={(appearance) => onChange({ appearance })}
      />
      <LongField
        label={t('persona.background')}
        value={form.background}
        onChange={(background) => onChange({ background })}
      />
      <TagField
        label={t('persona.expertise')}
        placeholder={t('persona.addExpertise')}
        tags={form.expertise}
        typed={form.expertiseInput}
        onType={(expertiseInput) => onChange({ expertiseInput })}
        onChange={(expertise) => onChange({ expertise })}
      />
      <LongField
        label={t('persona.constraints')}
        value={form.constraints}
        onChange={(constraints) => onChange({ constraints })}
      />
    </div>
  );
}

export function PlatformTemplateFields({ form: { platformTemplates }, onChange }: FieldsProps) {
  const { t } = useTranslation();
  // Derived from the form, so that `change` accepts just the fields a template really has.
  type Template = PersonaForm['platformTemplates'][number];

  // Replaces one template by its place in the list, as templates carry no id. Changing the label
  // at index 1 of three yields a new list whose first and third entries are the same objects as
  // before.
  function change(index: number, fields: Partial<Template>) {
    // The spread keeps fields that have no input here, such as a `promptPrefix`; building the
    // template from the inputs alone would lose them on saving.
    const templates = platformTemplates.map((template, place) =>
      place === index ? { ...template, ...fields } : template,
    );
    onChange({ platformTemplates: templates });
  }

  // The index can serve as the key because every input takes its value from the form: after a
  // removal the later rows move up and simply show the values of their new place. Adding and
  // removing build new arrays and leave the form's own list untouched.
  return (
    <div className="persona-editor__templates">
      {platformTemplates.map((template, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: templates have no name of their own, and no state
        <div key={index} className="persona-editor__template tl-card">
          <FieldGroup label={t('persona.platform')}>
            <Select
              label={t('persona.platform')}
              value={template.platform}
              options={PERSONA_PLATFORMS.map((value) => ({ value, label: t(`persona.platforms.${value}`) }))}
              onChange={(platform) => change(index, { platform })}
            />
          </FieldGroup>
          <TextField
            label={t('persona.platformLabel')}
            value={template.label}
            onChange={(label) => change(index, { label })}
          />
          <IconButton
            label={t('common.remove')}
            size="large"
            onClick={() => onChange({ platformTemplates: platformTemplates.toSpliced(index, 1) })}
          >
            <X size={16} />
          </IconButton>
          <LongField
            label={t('persona.contentStyle')}
            placeholder=""
            value={template.contentStyle}
            onChange={(contentStyle) => change(index, { contentStyle })}
          />
        </div>
      ))}
      <Button
        onClick={() =>
          onChange({
            platformTemplates: [...platformTemplates, { platform: 'douyin', label: '', contentStyle: '' }],
          })
        }
      >
        + {t('persona.addPlatform')}
      </Button>
    </div>
  );
}

/**
 * Without a placeholder the label takes its place. The check is for a missing value only, so a
 * caller can pass an empty placeholder to show none.
 */
function LongField(props: {
  label: string;
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
}) {
  return (
    <div className="persona-editor__wide">
      <Field label={props.label}>
        <TextArea
          value={props.value}
          placeholder={props.placeholder ?? props.label}
          onChange={(event) => props.onChange(event.target.value)}
        />
      </Field>
    </div>
  );
}

/**
 * Edits a list of tags together with the text being typed for the next one. Both belong to the
 * caller, which gets them through separate callbacks.
 */
function TagField(props: {
  label: string;
  placeholder: string;
  tags: string[];
  /** The tag that is being typed. */
  typed: string;
  onType: (typed: string) => void;
  onChange: (tags: string[]) => void;
}) {
  const { t } = useTranslation();

  function add() {
    // `withTag` trims the text and hands back the very same array when it is blank or already
    // listed, so comparing by identity is enough to see that nothing was added. With the tag
    // "calm" present, typing " calm " changes nothing, and the text stays in the input.
    const tags = withTag(props.tags, props.typed);
    if (tags === props.tags) return;
    // Two partial changes follow each other in one event, so the parent has to merge the second
    // into the result of the first; merging into the form of the last render would drop the new
    // tag.
    props.onChange(tags);
    props.onType('');
  }

  return (
    <div className="persona-editor__wide">
      <Field label={props.label}>
        <span className="persona-editor__new-tag">
          <Input
            value={props.typed}
            placeholder={props.placeholder}
            onChange={(event) => props.onType(event.target.value)}
            onKeyDown={(event) => {
              // While an input method is composing, Enter confirms the characters and must not add
              // a half-written tag.
              if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
              // The form itself is not meant.
              event.preventDefault();
              // Runs after the default is prevented, so Enter on a blank or repeated tag doesn't
              // submit the form either.
              add();
            }}
          />
          <IconButton label={t('common.add')} size="large" onClick={add}>
            <Plus size={16} />
          </IconButton>
        </span>
      </Field>
      <TagList
        tags={props.tags}
        onRemove={(tag) => props.onChange(props.tags.filter((other) => other !== tag))}
      />
    </div>
  );
}
