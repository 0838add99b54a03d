/*
 * Checks the copy of the settings that the panel edits and the comparison that decides whether it
 * holds something to save. Most cases normalize a record, then compare it with stored settings and
 * a model catalog, which is null where models play no part. A value filled in for the user should
 * mostly not count as an edit, and the exceptions have cases of their own.
 */
import { expect, test } from 'vitest';
import type { AppSettings, ModelCatalogEntry } from '../../common/settings';
import { isSettingsDirty, normalizeSettingsDraft } from './workingCopy';

/**
 * `more` is spread last, so a field given as `undefined` overrides its default here; that is how a
 * file without a theme is made.
 */
const loaded = (more: Partial<AppSettings> = {}): AppSettings => ({
  newApi: {},
  localAsr: {},
  searxng: {},
  mcpServers: [],
  proxyRoutes: [],
  outputDir: '',
  projectDir: '',
  defaultResolution: '1920x1080',
  theme: 'dark',
  language: 'en',
  inspirationAdFilter: { enabled: true, customKeywords: [] },
  resolveMcp: { enabled: false, consentAccepted: false },
  ...more,
});
const model = (id: string, tags: string[] = []): ModelCatalogEntry => ({
  id,
  displayName: id,
  type: 'chat',
  tags,
  sortOrder: 0,
});
/**
 * 'a' stands second but is tagged as recommended, so the tag and not the position makes it the
 * default: naming 'a' is no edit, naming 'b' is.
 */
const catalog = [model('b'), model('a', ['recommended'])];
const instructions = { instructions: 'short' };

test('the copy is whole, stands alone and keeps what the panel does not know', () => {
  const settings = loaded({ activePersonaId: 'p', searxng: { key: 'k' } });
  const copy = normalizeSettingsDraft(settings);
  expect(copy).toMatchObject({ activePersonaId: 'p', searxng: { key: 'k', source: 'manual', baseUrl: '' } });
  // Changing one copy must reach neither the defaults that the next copy is filled from nor the
  // source record.
  copy.newApi.ttsVoices?.pop();
  copy.inspirationAdFilter?.customKeywords.push('x');
  expect(normalizeSettingsDraft(settings).newApi.ttsVoices).toHaveLength(3);
  expect(settings.inspirationAdFilter?.customKeywords).toEqual([]);
  expect(isSettingsDirty(normalizeSettingsDraft(settings), settings, null)).toBe(false);
});

test.each([
  [{ zeravurarus: instructions }, { 'video-editor': instructions }],
  [
    { zeravurarus: instructions, 'video-editor': {} },
    { zeravurarus: instructions, 'video-editor': {} },
  ],
  [{ 'asset-generation': {} }, { 'asset-generation': {}, 'asset-graph-builder': {} }],
])('agents of older files: %j becomes %j', (agentConfigs, renamed) => {
  const settings = loaded({ agentConfigs });
  const copy = normalizeSettingsDraft(settings);
  expect(copy.agentConfigs).toEqual(renamed);
  // Dirty only if the names changed: 'zeravurarus' turned into 'video-editor' is to be saved,
  // while a file that already has both keeps them and stays clean.
  expect(isSettingsDirty(copy, settings, null)).toBe(
    Object.keys(renamed).join() !== Object.keys(agentConfigs).join(),
  );
});

test.each<[string, Partial<AppSettings>]>([
  ['the ad filter', { inspirationAdFilter: undefined }],
  ['the theme', { theme: undefined }],
])('a draft differs from a file without %s', (_, missing) => {
  const settings = loaded(missing);
  // The raw record is compared here, so the filled-in value counts as a difference.
  // `useWorkingCopy` compares with a normalized record, where it does not.
  expect(isSettingsDirty(normalizeSettingsDraft(settings), settings, null)).toBe(true);
});

test.each<[string, Partial<AppSettings>, boolean]>([
  ['the default model by its name', { newApi: { chatModel: 'a', observerModel: 'a' } }, false],
  ['another model', { newApi: { chatModel: 'b' } }, true],
  ['a typed key', { newApi: { apiKey: 'sk' } }, true],
  ['voices of the own gateway', { newApi: { ownVoices: 'alloy' } }, true],
  ['no music any more', { newApi: { musicModel: '' } }, true],
  ['the music model that an older file does not name', { newApi: { musicModel: 'ace-step-1.5' } }, false],
  ['a route', { proxyRoutes: [{} as never] }, true],
  ['the theme', { theme: 'light' }, true],
  ['notices', { notifications: { enabled: true } }, true],
  ['a keyword', { inspirationAdFilter: { enabled: true, customKeywords: ['x'] } }, true],
  ['the speech model that has just been downloaded', { localAsr: { modelDownloaded: true } }, false],
  ['tool servers, which save themselves', { mcpServers: [{} as never] }, false],
])('unsaved? %s', (_, change, expected) => {
  expect(isSettingsDirty(normalizeSettingsDraft(loaded(change)), loaded(), catalog)).toBe(expected);
});
