import type { AgentDefinition } from '../../../common/instructions';
import { type AppSettings, ownInstructionsOf, withAgentConfig } from '../../../common/settings';
import { t } from '../../language';
import { useSettingsStore } from './useSettingsStore';

type AgentConfig = NonNullable<AppSettings['agentConfigs']>[string];

/**
 * Keeps what the user has set for an agent; without a `config` the agent works as it comes again. Instructions are taken
 * for changes of the built-in ones as they are now, but for a copy of an earlier version, and one that comes back
 * `asItWas`. The caller has these: the instructions of all agents are too long for every window.
 */
export async function saveAgentConfig(
  { id, defaultInstructions }: Pick<AgentDefinition, 'id' | 'defaultInstructions'>,
  config: AgentConfig | undefined,
  { asItWas = false } = {},
): Promise<void> {
  const { settings, saveSettings } = useSettingsStore.getState();
  if (!settings) throw new Error(t('common.loadFailed'));
  const own = ownInstructionsOf(settings.agentConfigs, id);
  const isOlder = own && own.base === undefined;
  const base = config?.instructions && !isOlder ? defaultInstructions : undefined;
  const kept = config && !asItWas ? { ...config, base } : config;
  await saveSettings(
    { ...settings, agentConfigs: withAgentConfig(settings.agentConfigs, id, kept) },
    settings,
  );
}
