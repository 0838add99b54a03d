/*
 * Lists the tool servers and lets the user add, switch, connect and remove them. The list and its
 * actions come from useToolServers; the section itself holds the state of the form: whether it is
 * open, its draft and the name being stored. Submitting runs store, which waits for add and closes
 * the form if the server was kept. The server named BROWSER_CONTROL_SERVER_NAME gets a row of its
 * own kind that can also be connected.
 */
import { useState } from 'react';
import { BROWSER_CONTROL_SERVER_NAME } from '../../../common/settings';
import { useTranslation } from '../../language';
import { Button, EmptyState, Notice, PlugIcon } from '../../widgets';
import { AddServerForm, EMPTY_SERVER } from '../toolServers/AddServerForm';
import { BrowserControlRow } from '../toolServers/BrowserControlRow';
import { ListedServer } from '../toolServers/ListedServer';
import { ResolveMcpRow } from '../toolServers/ResolveMcpRow';
import { useToolServers } from '../toolServers/useToolServers';

/** The tool servers whose tools the agents may use. */
export function McpServersSection() {
  const { t } = useTranslation();
  const { servers, saveError, connect, add, setEnabled, remove } = useToolServers();
  const [isAdding, setIsAdding] = useState(false);
  // Lives here rather than in the form, so closing the form keeps what was typed for the next time
  // it opens.
  const [draft, setDraft] = useState(EMPTY_SERVER);
  /** The name of the new one, which is in the list before it is stored. */
  const [storing, setStoring] = useState<string>();
  const open = () => setIsAdding(true);

  // While add runs, the new name is left out of usedNames; otherwise the form would be told that
  // the name of its own server is taken.
  async function store() {
    // A second submit during the wait is dropped, so that the same draft isn't added twice.
    if (storing !== undefined) return;
    setStoring(draft.name);
    const isKept = await add(draft);
    setStoring(undefined);
    // If the server was not kept, the form stays open with its draft, ready for another try.
    if (!isKept) return;
    setIsAdding(false);
    setDraft(EMPTY_SERVER);
  }

  return (
    <>
      <div className="settings-card server-list">
        <ResolveMcpRow />
        {servers.map((server) => {
          const { config } = server;
          const listed = {
            server,
            onSwitch: (enabled: boolean) => setEnabled(config, enabled),
            onRemove: () => remove(config),
          };
          // The name also serves as the React key, so it has to be unique in the list.
          if (config.name !== BROWSER_CONTROL_SERVER_NAME)
            return <ListedServer key={config.name} {...listed} />;
          // connect gets the full config with just the command replaced, so the other fields are
          // carried over.
          const connectAt = (command: string) => connect({ ...config, command });
          return <BrowserControlRow key={config.name} {...listed} onConnect={connectAt} />;
        })}
      </div>
      {saveError && <Notice tone="danger">{t('settings.mcpNotSaved', { reason: saveError })}</Notice>}
      {isAdding && (
        <AddServerForm
          server={draft}
          onChange={setDraft}
          usedNames={servers.flatMap(({ config }) => (config.name === storing ? [] : config.name))}
          onAdd={store}
          onClose={() => setIsAdding(false)}
        />
      )}
      {servers.length > 0 && !isAdding && (
        <Button size="large" className="add-server" onClick={open}>
          {t('settings.addMcpServer')}
        </Button>
      )}
      {servers.length === 0 && !isAdding && (
        <EmptyState
          icon={<PlugIcon />}
          title={t('settings.mcpComingSoon')}
          text={t('settings.mcpComingSoonDesc')}
          action={<Button onClick={open}>{t('settings.addMcpServer')}</Button>}
        />
      )}
    </>
  );
}
