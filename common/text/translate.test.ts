/*
 * Checks the path from a key to a shown text: the lookup with its values and defaults, the choice
 * of a language, and the translator that remembers that choice and reports changes.
 */
import { expect, test } from 'vitest';
import { createTranslator } from './createTranslator';
import { chooseUiLanguage } from './languages';
import { type TextValues, translate } from './translate';

// Columns are key, values or default, English, Chinese. An inserted value must stay literal, even
// with braces or "$&" in it; an inherited name such as "constructor" is no text; and a key without
// text or default comes back itself.
test.each<[string, TextValues | string | undefined, string, string]>([
  ['common.save', undefined, 'Save', '保存'],
  // a text and the object of weekdays share this name
  ['scheduledTasks.cronWeekday', undefined, 'Day of week', '星期'],
  ['scheduledTasks.cronWeekday.3', undefined, 'Wednesday', '周三'],
  // one name that holds its dots
  ['inspiration.entryDetail.readingTime', { minutes: 5 }, '5 min read', '约 5 分钟'],
  ['fileEditor.characters', { count: 0 }, '0 characters', '0 字'],
  ['fileEditor.characters', { count: 1 }, '1 character', '1 字'],
  [
    'editingLibrary.effects.viewDetail',
    { name: '<b>{{name}}$&' },
    'View effect: <b>{{name}}$&',
    '查看特效：<b>{{name}}$&',
  ],
  ['common.noSuchText', 'Generation failed', 'Generation failed', 'Generation failed'],
  ['common.noSuchText', { name: 'a.png', defaultValue: '{{name}} exists' }, 'a.png exists', 'a.png exists'],
  [
    'settings.models.tags.constructor',
    undefined,
    'settings.models.tags.constructor',
    'settings.models.tags.constructor',
  ],
  ['canvas.share', undefined, 'canvas.share', 'canvas.share'],
])('%s with %o', (key, values, english, chinese) => {
  expect([translate('en', key, values), translate('zh', key, values)]).toEqual([english, chinese]);
});

// Unknown candidates are passed over: in the third row "" and "fr-FR" name nothing, so "zh-TW"
// decides before "en".
test.each([
  [['en', 'zh'], 'en'],
  [[null, undefined, 'en-GB'], 'en'],
  [['', 'fr-FR', 'zh-TW', 'en'], 'zh'],
  [['fr-FR'], 'zh'],
] as const)('of the languages %j the window speaks %s', (candidates, language) => {
  expect(chooseUiLanguage(...candidates)).toBe(language);
});

test('a translator speaks the language set last and tells of the change', () => {
  const translator = createTranslator();
  const heard: string[] = [];
  // Looks the text up inside the callback, which shows that the new language is already set when
  // listeners run.
  const stop = translator.onLanguageChanged(() => heard.push(translator.translate('tray.quit')));
  translator.setLanguage('en');
  // Still English, so nobody is called. "fr" then falls back to Chinese and is heard, while the
  // change after stop() is not.
  translator.setLanguage('en-US');
  translator.setLanguage('fr');
  stop();
  translator.setLanguage('en');
  expect(heard).toEqual(['Quit', '退出']);
});

test('without an account service nobody is asked to sign in', () => {
  // The second argument says that there is no account service, which makes lookups prefer the
  // "withoutService" texts.
  const { translate: look } = createTranslator('en', () => false);
  expect(look('failures.gatewayNotSetUp')).not.toMatch(/sign in/i);
  expect(look('failures.keyRefused', { message: 'HTTP 401' })).toMatch(/HTTP 401/);
  expect(look('common.save')).toBe('Save');
});
