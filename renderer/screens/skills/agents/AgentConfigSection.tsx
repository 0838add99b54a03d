/*
 * Lists the agents as cards and opens the instructions of the one that is pressed. The cards come
 * from a fixed list of definitions, so they show before the settings are there; the settings only
 * decide which of them are marked as customized. The dialog saves into the same settings store, so
 * the mark follows a change without any message between the two.
 */
import { useEffect, useState } from 'react';
import { AGENT_DEFINITIONS, type AgentDefinition } from '../../../../common/instructions';
import { ownInstructionsOf } from '../../../../common/settings';
import { useTranslation } from '../../../language';
import { useSettingsStore } from '../../../stores';
import { AgentConfigModal } from './AgentConfigModal';
import { AgentPersonaThumb } from './AgentPersonaThumb';
import { getAgentPersona } from './agentPersonas';

/** Every agent, and whether it works by the user's own instructions. */
export function AgentConfigSection() {
  const { t } = useTranslation();
  const settings = useSettingsStore((state) => state.settings);
  // The agent whose dialog is open. The dialog is unmounted on close, so its typed text and its
  // undo start afresh the next time.
  const [openAgent, setOpenAgent] = useState<AgentDefinition>();
  useEffect(() => {
    // Read from the store directly, since this is to be looked at once on mount: settings that are
    // already there are not loaded again.
    const { settings: known, loadSettings } = useSettingsStore.getState();
    // Without them every agent shows as it comes, and the dialog says why nothing can be kept.
    if (!known) void loadSettings().catch((error) => console.error('Settings not loaded:', error));
  }, []);
  // A translated label goes before the agent's own name: researcher gets the text of
  // pipeline.stepResearch, while an agent without a label key shows its name. Card and dialog both
  // use this, so they agree.
  const nameOf = ({ id, name }: AgentDefinition) => {
    const { labelKey } = getAgentPersona(id);
    return labelKey ? t(labelKey) : name;
  };
  return (
    <section className="skill-section">
      <h2>
        {t('settings.agentConfig')}
        <small>{t('settings.agentConfigDesc')}</small>
      </h2>
      <ul className="agent-grid">
        {AGENT_DEFINITIONS.map((agent) => (
          <li key={agent.id}>
            <button
              type="button"
              className="agent-card tl-card"
              title={agent.id}
              onClick={() => setOpenAgent(agent)}
            >
              <AgentPersonaThumb agentId={agent.id} />
              <span className="agent-card__name">{nameOf(agent)}</span>
              {ownInstructionsOf(settings?.agentConfigs, agent.id) && (
                <span className="agent-card__own">{t('settings.agentCustomized')}</span>
              )}
            </button>
          </li>
        ))}
      </ul>
      {openAgent && (
        <AgentConfigModal
          agent={openAgent}
          name={nameOf(openAgent)}
          onClose={() => setOpenAgent(undefined)}
        />
      )}
    </section>
  );
}
