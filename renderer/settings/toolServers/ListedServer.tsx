/*
 * Turns a configured tool server into a ServerRow, with a switch and, unless it is built in, a
 * remove button. One line joins its address, its number of tools and the caller's detail.
 * BrowserControlRow builds on it, adding its own title, buttons and content.
 */
import type { ReactNode } from 'react';
import { KEYCHAIN_PLACEHOLDER, type McpServerConfig } from '../../../common/settings';
import { useTranslation } from '../../language';
import { IconButton, Switch, TrashIcon } from '../../widgets';
import { ServerRow } from './ServerRow';
import type { ToolServer } from './useToolServers';

/** With the id that tells them apart. */
const KEYS = new RegExp(`${KEYCHAIN_PLACEHOLDER}(?::[\\w-]+)?`, 'g');

/**
 * The callbacks do not say which server they mean, so the caller has to bind them to this one.
 */
export interface ListedServerProps {
  server: ToolServer;
  onSwitch: (enabled: boolean) => void;
  onRemove: () => void;
}

/** A server of the settings' list. What the studio knows of a server of its own stands behind the address. */
export function ListedServer(
  props: ListedServerProps & { title?: string; detail?: string; actions?: ReactNode; children?: ReactNode },
) {
  const { t } = useTranslation();
  const { config, sign, toolCount, leftOut = [], error } = props.server;
  const { name, builtin } = config;
  // A given title replaces the name in the heading and on the switch, while the remove button
  // keeps the configured name.
  const title = props.title ?? name;
  const tools =
    toolCount > 0 && `${toolCount} ${t(toolCount === 1 ? 'settings.mcpTool' : 'settings.mcpTools')}`;
  // The filter drops what is missing: without tools or detail the address stands alone, with no
  // dangling dot.
  const address = [addressOf(config), tools, props.detail].filter(Boolean).join(' · ');
  return (
    <ServerRow
      sign={sign}
      name={title}
      badge={builtin ? t('settings.builtinBadge') : undefined}
      text={
        <>
          <p className="tl-one-line" title={address}>
            {address}
          </p>
          {leftOut.length > 0 && (
            <p title={leftOut.join(', ')}>{t('settings.mcpLeftOut', { count: leftOut.length })}</p>
          )}
        </>
      }
      actions={
        <>
          {props.actions}
          {!builtin && (
            <IconButton label={`${t('common.remove')} ${name}`} onClick={props.onRemove}>
              <TrashIcon />
            </IconButton>
          )}
        </>
      }
      control={<Switch label={title} checked={config.enabled !== false} onChange={props.onSwitch} />}
      lastWords={error}
    >
      {props.children}
    </ServerRow>
  );
}

/**
 * Transport "stdio", command "npx" and args "-y files" give "stdio · npx -y files"; empty args
 * leave no space behind.
 */
function addressOf({ transport, command, args }: McpServerConfig): string {
  const address = `${transport} · ${[command, args].filter(Boolean).join(' ')}`;
  // Masks all placeholders in the line, together with the id that may follow one after a colon.
  return address.replace(KEYS, '****');
}
