/*
 * Draws the form for a new tool server, whose values live in the parent: a keystroke sends a whole
 * new server object up through onChange and comes back as a prop. The form itself judges whether
 * the draft can be added. It then calls onAdd without arguments, since the parent already holds
 * the values. Escape and the cancel button both lead to onClose.
 */
import {
  BROWSER_CONTROL_SERVER_NAME,
  type McpServerConfig,
  RESOLVE_MCP_SERVER_NAME,
} from '../../../common/settings';
import { useTranslation } from '../../language';
import { Button, Field, FieldGroup, Input, Select, useEscape } from '../../widgets';
import { Card } from '../Card';

export type NewServer = Pick<McpServerConfig, 'name' | 'transport' | 'command' | 'args'>;

/**
 * A blank draft to begin with. The form spreads it into new objects when a field changes, so this
 * shared one stays blank.
 */
export const EMPTY_SERVER: NewServer = { name: '', transport: 'stdio', command: '', args: '' };

interface AddServerFormProps {
  /** Kept by the page, so that closing the form loses nothing. */
  server: NewServer;
  onChange: (server: NewServer) => void;
  /**
   * Compared with the trimmed name, and case counts: with "files" in use, " files " is taken but
   * "Files" is not.
   */
  usedNames: readonly string[];
  onAdd: () => void;
  onClose: () => void;
}

export function AddServerForm({ server, onChange, usedNames, onAdd, onClose }: AddServerFormProps) {
  const { t } = useTranslation();
  const { name, transport, command, args } = server;
  useEscape(onClose);
  // Everywhere a server is known by its name alone.
  const isTaken = [...usedNames, BROWSER_CONTROL_SERVER_NAME, RESOLVE_MCP_SERVER_NAME].includes(name.trim());
  // The arguments may stay empty, but the name and the command or address may not.
  const canAdd = name !== '' && command !== '' && !isTaken;
  // The whole server is spread first because onChange replaces the draft: a bare { name } would
  // lose the transport, the command and the arguments.
  const change = (fields: Partial<NewServer>) => onChange({ ...server, ...fields });

  return (
    <Card title={t('settings.mcpFormTitle')}>
      <form
        className="add-server-form"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and reload the page.
          event.preventDefault();
          // The test that disables the submit button also guards the submission.
          if (canAdd) onAdd();
        }}
      >
        <div className="settings-fields">
          <Field
            label={t('settings.serverName')}
            error={isTaken && name !== '' && t('settings.serverNameTaken')}
          >
            <Input
              autoFocus
              spellCheck={false}
              aria-invalid={isTaken}
              value={name}
              placeholder={t('settings.serverNamePlaceholder')}
              onChange={(event) => change({ name: event.target.value })}
            />
          </Field>
          <FieldGroup label={t('settings.transportType')}>
            <Select
              label={t('settings.transportType')}
              value={transport}
              options={[
                { value: 'stdio', label: t('settings.transportStdio') },
                { value: 'sse', label: t('settings.transportSse') },
              ]}
              onChange={(next) => change({ transport: next })}
            />
          </FieldGroup>
        </div>
        <Field label={t('settings.commandOrUrl')}>
          <Input
            spellCheck={false}
            value={command}
            placeholder={t(transport === 'sse' ? 'settings.urlPlaceholder' : 'settings.commandPlaceholder')}
            onChange={(event) => change({ command: event.target.value })}
          />
        </Field>
        <Field label={t('settings.argsOptional')}>
          <Input
            spellCheck={false}
            value={args}
            placeholder={t('settings.argsPlaceholder')}
            onChange={(event) => change({ args: event.target.value })}
          />
        </Field>
        <div className="add-server-form__buttons">
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button type="submit" disabled={!canAdd}>
            {t('common.add')}
          </Button>
        </div>
      </form>
    </Card>
  );
}
