import { type ReactNode, useId } from 'react';
import type { ConnectorPlatformStatus } from '../../../bridge';
import { useTranslation } from '../../language';
import { Badge, Button, Dot, Field, joinClassNames, Switch, TextArea, type Tone } from '../../widgets';
import { parseAllowlistText } from './connectorDraft';
import type { Platform } from './usePlatform';

const TONES: Record<ConnectorPlatformStatus, Tone> = {
  disconnected: 'plain',
  connecting: 'accent',
  connected: 'success',
  error: 'danger',
};

/** So many of those who were turned away can be let in by one press. */
const SENDERS_SHOWN = 5;

/** A chat program. At the left who the studio is there, at the right who may talk to it. */
export function PlatformCard(props: {
  /** Its short sign, in place of an icon. */
  sign: string;
  title: string;
  allowlistLabel: string;
  platform: Platform;
  children: ReactNode;
}) {
  const { sign, title, allowlistLabel, platform, children } = props;
  const { t } = useTranslation();
  const { status } = platform;
  const switchLabel = `${t('settings.connectors.enabled')} ${title}`;
  return (
    <article className="settings-card platform" aria-label={title}>
      <header className="platform__head">
        <span className="platform__sign" aria-hidden>
          {sign}
        </span>
        <h3>{title}</h3>
        <span role="status">
          <Badge tone={TONES[status]}>
            <Dot tone={TONES[status]} /> {t(`settings.connectors.status.${status}`)}
          </Badge>
        </span>
        <Switch
          label={switchLabel}
          checked={platform.isOn}
          disabled={platform.isSwitching}
          onChange={platform.switchTo}
        />
      </header>
      <div className="platform__halves">
        <div className="platform__half">{children}</div>
        <div className="platform__half">
          <Field label={allowlistLabel}>
            <TextArea
              rows={3}
              spellCheck={false}
              value={platform.allowlist}
              onChange={(event) => platform.typeAllowlist(event.target.value)}
            />
          </Field>
          <Senders platform={platform} />
        </div>
      </div>
    </article>
  );
}

/** Who was turned away lately. One press puts them on the list, which is still to be saved. */
function Senders({ platform: { allowlist, unauthorized, typeAllowlist } }: { platform: Platform }) {
  const { t } = useTranslation();
  const labelId = useId();
  if (unauthorized.length === 0) return null;
  const listed = parseAllowlistText(allowlist);
  const ids = [...new Set(unauthorized.map(({ senderId }) => senderId))].slice(0, SENDERS_SHOWN);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
    <div className="tl-field" role="group" aria-labelledby={labelId}>
      <span className="tl-field__label" id={labelId}>
        {t('settings.connectors.allowlist.recent')}
      </span>
      <div className="senders">
        {ids.map((id) => {
          const { senderName } = unauthorized.find(({ senderId }) => senderId === id) ?? {};
          return (
            <Button
              key={id}
              className={joinClassNames('sender', listed.includes(id) && 'sender--listed')}
              title={senderName}
              onClick={() => typeAllowlist([...allowlist.split('\n').filter(Boolean), id].join('\n'))}
            >
              + {id}
            </Button>
          );
        })}
      </div>
    </div>
  );
}
