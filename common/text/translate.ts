import { ownValue } from '../json';
import { FALLBACK_LANGUAGE, type UiLanguage } from './languages';
import { type TextTable, UI_STRINGS } from './tables';

/** Values for the placeholders of a text. `count` also chooses between its singular and its plural. */
export interface TextValues {
  readonly [name: string]: string | number | undefined;
  readonly defaultValue?: string;
}

/** Looks up a text in the language of whoever reads it. */
export type Translate = (key: string, values?: TextValues) => string;

/**
 * The text of a dotted key, "canvas.aiImage.emptyPrompt", in the given language, else in Chinese, else the
 * default text of the call, else the key itself: a caller that builds keys from open-ended values can tell by
 * the last that there is no text. Where texts of a `variant` are wanted, those under its name go first.
 */
export function translate(
  language: UiLanguage,
  key: string,
  valuesOrDefault: TextValues | string = {},
  variant?: string,
): string {
  const values = typeof valuesOrDefault === 'string' ? { defaultValue: valuesOrDefault } : valuesOrDefault;
  const find = (name: string) =>
    findForCount(UI_STRINGS[language], name, values.count) ??
    findForCount(UI_STRINGS[FALLBACK_LANGUAGE], name, values.count);
  const text = (variant && find(`${variant}.${key}`)) ?? find(key) ?? values.defaultValue;
  return text === undefined ? key : fillPlaceholders(text, values);
}

function findForCount(table: TextTable, key: string, count: string | number | undefined) {
  const plural = count !== undefined && Number(count) !== 1;
  return (plural ? findText(table, `${key}_plural`) : undefined) ?? findText(table, key);
}

/**
 * Follows the key through the nested objects. Where that ends without a text, the rest of the key is tried as
 * one name that holds its dots: "scheduledTasks.cronWeekday" is such a name beside the object of weekdays.
 */
function findText(table: TextTable, key: string): string | undefined {
  const dot = key.indexOf('.');
  if (dot > 0) {
    const inner = ownValue(table, key.slice(0, dot));
    const text = typeof inner === 'object' ? findText(inner, key.slice(dot + 1)) : undefined;
    if (text !== undefined) return text;
  }
  const entry = ownValue(table, key);
  return typeof entry === 'string' ? entry : undefined;
}

function fillPlaceholders(text: string, values: TextValues): string {
  return text.replace(/\{\{(\w+)\}\}/g, (placeholder, name: string) => {
    const value = ownValue(values, name);
    return value === undefined ? placeholder : String(value);
  });
}
