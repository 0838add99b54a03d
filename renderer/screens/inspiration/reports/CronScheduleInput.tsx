/*
 * Edits a cron expression either through pickers for frequency, weekday and time or as raw text.
 * The expression belongs to the parent and comes in as `value`; the state here holds what the
 * pickers show, whether the raw field is unfolded and whether the text was written by hand. A
 * picker goes through `change`, which derives the next state and the expression together, while
 * the raw field passes its text on as typed. The preview and the check read `value`, so they
 * follow both ways of editing.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { type CronCheck, validateCronExpression } from '../../../../common/schedule';
import { describeCron } from '../../../../common/schedule/describeCron';
import { useTranslation } from '../../../language';
import { Button, FieldGroup, Select, TextField } from '../../../widgets';
import {
  applyCronScheduleChange,
  type CronScheduleState,
  cronScheduleStateFromExpression,
} from './cronSchedule';
import { RadioGroup } from './RadioGroup';

interface CronScheduleInputProps {
  value: string;
  /**
   * Gets raw text on each keystroke, valid or not, so a parent that saves the expression has to
   * check it first.
   */
  onChange: (cron: string) => void;
}

/**
 * The numbers serve both as the stored weekday and as the end of the translation key for its
 * label.
 */
const WEEKDAYS = [0, 1, 2, 3, 4, 5, 6];
/**
 * Builds the options for 0 up to `count` - 1. The value stays plain while the label is padded to
 * two digits: `numbersBelow(24)` runs from value 0 with label 00 to value 23 with label 23.
 */
const numbersBelow = (count: number) =>
  Array.from({ length: count }, (_, value) => ({
    value: String(value),
    label: String(value).padStart(2, '0'),
  }));
const HOURS = numbersBelow(24);
const MINUTES = numbersBelow(60);

/** A schedule as a time of the day or week, or as it is written. It is read once: give each one a `key`. */
export function CronScheduleInput({ value, onChange }: CronScheduleInputProps) {
  const { t, language } = useTranslation();
  // The initializer runs at mount only. A later `value` from outside changes the preview and the
  // raw text but not the pickers, hence the need for a `key`.
  const [state, setState] = useState(() => cronScheduleStateFromExpression(value));
  const { frequency, hour, minute, weekday, advancedOpen, isCustom } = state;

  function change(part: Partial<CronScheduleState>) {
    // Merges the one changed part into the rest of the state, so choosing a new hour keeps the
    // minute, the frequency and the weekday. State and expression come from the same call and
    // cannot drift apart.
    const changed = applyCronScheduleChange(state, part);
    setState(changed.state);
    onChange(changed.cron);
  }

  return (
    <div className="schedule-input">
      <RadioGroup
        label={t('scheduledTasks.cronFrequency')}
        value={frequency}
        options={[
          { value: 'daily', label: t('scheduledTasks.cronFrequencyDaily') },
          { value: 'weekly', label: t('scheduledTasks.cronFrequencyWeekly') },
        ]}
        onChange={(chosen) => change({ frequency: chosen })}
      />
      <div className="schedule-input__when">
        {frequency === 'weekly' && (
          <FieldGroup label={t('scheduledTasks.cronWeekday')}>
            <Select
              label={t('scheduledTasks.cronWeekday')}
              value={String(weekday)}
              options={WEEKDAYS.map((day) => ({
                value: String(day),
                label: t(`scheduledTasks.cronWeekday.${day}`),
              }))}
              onChange={(day) => change({ weekday: Number(day) })}
            />
          </FieldGroup>
        )}
        <FieldGroup label={t('scheduledTasks.cronTime')}>
          <div className="schedule-input__time">
            <Select
              label={`${t('scheduledTasks.cronTime')} (${t('scheduledTasks.cronHour')})`}
              value={String(hour)}
              options={HOURS}
              onChange={(chosen) => change({ hour: Number(chosen) })}
            />
            :
            <Select
              label={`${t('scheduledTasks.cronTime')} (${t('scheduledTasks.cronMinute')})`}
              value={String(minute)}
              options={MINUTES}
              onChange={(chosen) => change({ minute: Number(chosen) })}
            />
          </div>
        </FieldGroup>
      </div>
      <p className="schedule-input__preview" aria-live="polite">
        {t('scheduledTasks.cronPreview')}: <b>{describeCron(value, language)}</b>
      </p>
      {isCustom && <p className="tl-field__hint">{t('scheduledTasks.cronCustomHint')}</p>}
      <Button
        tone="quiet"
        className="tl-button--fold"
        aria-expanded={advancedOpen}
        onClick={() => setState({ ...state, advancedOpen: !advancedOpen })}
      >
        <ChevronRight size={14} />
        {t('scheduledTasks.cronAdvanced')}
      </Button>
      {advancedOpen && (
        <TextField
          label={t('scheduledTasks.cron')}
          hint={t('scheduledTasks.cronAdvancedHint')}
          error={explainCronCheck(validateCronExpression(value), t)}
          spellCheck={false}
          value={value}
          onChange={(text) => {
            // Typed text is not parsed back into the pickers. They keep their last values, and
            // `isCustom` brings up the hint; the next use of a picker builds the expression from
            // the state again.
            setState({ ...state, isCustom: true });
            onChange(text);
          }}
        />
      )}
      <p className="tl-field__hint">{t('scheduledTasks.cronTimezoneNote')}</p>
    </div>
  );
}

/** Why a schedule cannot be kept; nothing when it can. */
export function explainCronCheck(check: CronCheck, t: (key: string) => string): string | undefined {
  // The problem's name completes the translation key, so each problem that the check can report
  // needs a text of its own.
  return check.valid ? undefined : t(`scheduledTasks.cronProblem.${check.problem}`);
}
