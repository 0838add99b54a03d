/*
 * Collects the metadata of a sound, for a new file as well as for an existing entry, and hands it
 * to `onSubmit`; saving is left to the caller. List fields are edited as plain text and split just
 * on submit. The length comes from `useLength`, which measures a new file and falls back to a
 * typed value, while `useCategories` loads the choices. Initial values are read at the first
 * render, so another `initial` needs a fresh mount.
 */
import { type FormEvent, useEffect, useState } from 'react';
import {
  DEFAULT_SFX_LICENSE,
  SFX_LICENSE_OPTIONS,
  type SfxCatalogEntry,
  type UserSfxMetadata,
} from '../../../../common/sounds';
import { hasHostedService } from '../../../hasHostedService';
import { useTranslation } from '../../../language';
import { listSfxCategories, probeSfxAudioDuration, useLoaded } from '../../../stores';
import { Button, Field, FieldGroup, Input, Notice, Select, TextArea } from '../../../widgets';

interface UserSfxFormProps {
  mode: 'create' | 'edit';
  /** The file of a new sound. */
  sourcePath?: string;
  /** The sound that is changed. */
  initial?: SfxCatalogEntry;
  onSubmit: (metadata: UserSfxMetadata) => void;
  onCancel: () => void;
  submitting?: boolean;
}

/** What the user says of a sound of his own, so that he and the agents find it. */
export function UserSfxForm(props: UserSfxFormProps) {
  const { mode, sourcePath, initial, onSubmit, onCancel, submitting = false } = props;
  const { t } = useTranslation();
  // Lists become text: aliases and tags are joined by commas, example prompts by line breaks.
  // `splitList` reverses this with the same separators, so a comma inside an alias would split it
  // in two.
  const [text, setText] = useState({
    name: initial?.name ?? '',
    aliases: initial?.aliases.join(', ') ?? '',
    tags: initial?.tags.join(', ') ?? '',
    promptExamples: initial?.promptExamples.join('\n') ?? '',
  });
  // Builds the `value` and `onChange` pair that is spread into an input, so that one state object
  // serves all four text fields.
  const field = (key: keyof typeof text) => ({
    value: text[key],
    onChange: ({ target }: { target: { value: string } }) => setText({ ...text, [key]: target.value }),
  });
  // A licence of nothing but blanks counts as missing and gives way to the default.
  const [license, setLicense] = useState(initial?.license.trim() || DEFAULT_SFX_LICENSE);
  const [chosenCategory, setCategory] = useState(initial?.categoryId);
  const categories = useCategories();
  // Until the user picks one, a new sound takes the first category in sorted order. This is worked
  // out on each render because the categories arrive later than the first one.
  const categoryId = chosenCategory || categories[0]?.id || '';
  // In edit mode no path is passed on, so nothing is measured and the known length becomes the
  // text to edit.
  const length = useLength(mode === 'create' ? sourcePath : undefined, initial?.durationSeconds);

  function submit(event: FormEvent) {
    event.preventDefault();
    const name = text.name.trim();
    // `required` accepts a name made of blanks, so the trimmed name is checked again. The length
    // test is written as `> 0` negated because that also refuses NaN, and the 0 that stands for a
    // length still being measured.
    if (submitting || !name || !(length.seconds > 0)) return;
    onSubmit({
      name,
      categoryId,
      aliases: splitList(text.aliases, ','),
      tags: splitList(text.tags, ','),
      promptExamples: splitList(text.promptExamples, '\n'),
      license,
      durationSeconds: length.seconds,
      enabled: initial?.enabled ?? true,
      ...(initial && { sortOrder: initial.sortOrder }),
    });
  }

  // The options are copied before a licence outside of them is added, so the shared constant is
  // not changed and the select still has an option for the current value.
  const licenses: string[] = [...SFX_LICENSE_OPTIONS];
  if (!licenses.includes(license)) licenses.push(license);
  // The limits of the length field stretch to the known value: 754.2 raises the maximum from 600
  // to 754.2, and 0.04 lowers the minimum from 0.1 to 0.04. Otherwise the browser would block the
  // submit of an untouched length. A known length of 0 leaves the minimum at 0.1.
  return (
    <form className="sfx-form" onSubmit={submit}>
      <Notice>{t('assets.sfx.jianyingDisclaimer')}</Notice>
      {length.isUnknown && <Notice tone="danger">{t('assets.sfx.errors.probeFailed')}</Notice>}
      <Field label={t('assets.sfx.form.name')}>
        <Input required {...field('name')} />
      </Field>
      {(categories.length > 0 || hasHostedService()) && (
        <FieldGroup label={t('assets.sfx.form.category')}>
          <Select
            label={t('assets.sfx.form.category')}
            value={categoryId}
            options={categories.map(({ id, name }) => ({ value: id, label: name }))}
            onChange={setCategory}
          />
        </FieldGroup>
      )}
      <Field label={t('assets.sfx.form.aliases')}>
        <Input placeholder={t('assets.sfx.form.aliasesHint')} {...field('aliases')} />
      </Field>
      <Field label={t('assets.sfx.form.tags')}>
        <Input placeholder={t('assets.sfx.form.tagsHint')} {...field('tags')} />
      </Field>
      <Field label={t('assets.sfx.form.promptExamples')}>
        <TextArea
          rows={4}
          required
          placeholder={t('assets.sfx.form.promptExamplesHint')}
          {...field('promptExamples')}
        />
      </Field>
      <FieldGroup label={t('assets.sfx.form.license')}>
        <Select
          label={t('assets.sfx.form.license')}
          value={license}
          options={licenses.map((value) => ({ value, label: value }))}
          onChange={setLicense}
        />
      </FieldGroup>
      {length.isEditable ? (
        <Field
          label={t('assets.sfx.form.duration')}
          hint={length.isUnknown && t('assets.sfx.form.durationEditable')}
        >
          <Input
            type="number"
            required
            // Sounds have any length: one that was measured may lie outside of what can be typed.
            min={Math.min(0.1, initial?.durationSeconds || 0.1)}
            max={Math.max(600, initial?.durationSeconds ?? 0)}
            step="any"
            value={length.typed}
            onChange={({ target }) => length.type(target.value)}
          />
        </Field>
      ) : (
        <FieldGroup label={t('assets.sfx.form.duration')}>
          <output className="tl-figures">{length.seconds.toFixed(1)}</output>
        </FieldGroup>
      )}
      <footer>
        <Button size="large" onClick={onCancel}>
          {t('assets.sfx.form.cancel')}
        </Button>
        <Button type="submit" size="large" tone="primary" disabled={submitting}>
          {t(mode === 'create' ? 'assets.sfx.form.submitImport' : 'assets.sfx.form.submitSave')}
        </Button>
      </footer>
    </form>
  );
}

/**
 * Trims the parts and drops empty ones: "boom, , bang," with a comma gives "boom" and "bang".
 * Empty text gives an empty list.
 */
function splitList(text: string, separator: string): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter(Boolean);
}

/**
 * Empty while loading and also after a failure, so the form works without categories. `toSorted`
 * returns a new array and leaves the loaded one in its order.
 */
function useCategories() {
  const categories = useLoaded('categories', listSfxCategories);
  return categories.state === 'ready'
    ? categories.value.toSorted((one, other) => one.sortOrder - other.sortOrder)
    : [];
}

/** How long the sound is: measured for a new one. Where that fails, and for one that is known, the user says it. */
function useLength(sourcePath: string | undefined, known = 0) {
  // Kept as text, not as a number, so that half-typed input such as "2." is not rewritten. An
  // unknown length starts as an empty field.
  const [typed, type] = useState(known > 0 ? String(known) : '');
  // Undefined means not measured yet, 'unknown' means that measuring failed.
  const [measured, setMeasured] = useState<number | 'unknown'>();
  useEffect(() => {
    if (!sourcePath) return;
    // Set by the cleanup, so an answer that comes after the form has closed or the path has
    // changed is ignored.
    let isGone = false;
    probeSfxAudioDuration(sourcePath).then(
      (answer) => isGone || setMeasured((answer.success && answer.durationSeconds) || 'unknown'),
      () => isGone || setMeasured('unknown'),
    );
    return () => {
      isGone = true;
    };
  }, [sourcePath]);
  const isUnknown = measured === 'unknown';
  const isEditable = !sourcePath || isUnknown;
  return {
    isEditable,
    isUnknown,
    typed,
    type,
    seconds: isEditable ? Number(typed) : typeof measured === 'number' ? measured : 0,
  };
}
