import { type AppSettings, withAgentConfig } from '../../../common/settings';
import { t } from '../../language';
import { useSettingsStore } from './useSettingsStore';

/** Keeps what the user has set for an agent; without a `config` the agent works as it comes again. */
export async function saveAgentConfig(
  agentId: string,
  config: NonNullable<AppSettings['agentConfigs']>[string] | undefined,
): Promise<void> {
  const { settings, saveSettings } = useSettingsStore.getState();
  if (!settings) throw new Error(t('common.loadFailed'));
  await saveSettings(
    { ...settings, agentConfigs: withAgentConfig(settings.agentConfigs, agentId, config) },
    settings,
  );
}
