// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { getAgentDefinition } from '../../../common/instructions';
import { type AppSettings, mergeChanges } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { saveAgentConfig } from './saveAgentConfig';
import { useSettingsStore } from './useSettingsStore';

const researcher = getAgentDefinition('researcher');
const base = researcher.defaultInstructions;

// Each row gives what is stored, whether the config goes back as it was, and the base expected
// after the save. Stored instructions without a base keep none, as their origin is unknown.
test.each([
  ['for the first time', undefined, false, base],
  ['in a newer version', { instructions: 'A', base: 'older' }, false, base],
  ['in a copy that never knew its origin', { instructions: 'A' }, false, undefined],
  ['by undoing a reset', undefined, true, 'given'],
])('instructions that are changed %s', async (_, stored, asItWas, expected) => {
  let file = { agentConfigs: stored && { researcher: stored } } as AppSettings;
  installTestBridge({
    'settings:get': () => ipcOk(file),
    'settings:save': ({ settings, base }) => {
      // The save is merged into `file` as a change against its base, so the last check sees what
      // would remain stored.
      file = mergeChanges(file, base ?? {}, settings);
      return ipcOk(file);
    },
  });
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
  await useSettingsStore.getState().loadSettings();
  // Only the undo brings a base of its own, which must survive instead of today's.
  const config = { instructions: 'B', ...(asItWas && { base: 'given' }) };
  await saveAgentConfig(researcher, config, { asItWas });
  // `toEqual` takes an undefined base for an absent one.
  expect(file.agentConfigs?.researcher).toEqual({ instructions: 'B', base: expected });
});
