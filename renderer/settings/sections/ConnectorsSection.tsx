/*
 * Shows one settings card per chat platform, followed by PushCard. The section itself loads the
 * connector state into a shared store when it opens, refreshes part of it when the window gains
 * focus and stays subscribed to the status until it closes. The platform cards don't touch that
 * store directly: they get their values and edit functions from usePlatform, which is given the
 * same settings props, and hand that object on to PlatformCard and SecretField.
 */
import { type ComponentType, useEffect } from 'react';
import {
  CONNECTOR_PLATFORMS,
  type ConnectorPlatform,
  type ConnectorSettings,
} from '../../../common/settings';
import { useTranslation } from '../../language';
import { FieldGroup, Select, TextField } from '../../widgets';
import { PlatformCard } from '../connectors/PlatformCard';
import { PushCard } from '../connectors/PushCard';
import { SecretField } from '../connectors/SecretField';
import { useConnectorsStore } from '../connectors/useConnectorsStore';
import { usePlatform } from '../connectors/usePlatform';
import type { SectionProps } from './SectionProps';
import '../connectors/connectors.css';

/**
 * Being a Record over ConnectorPlatform, this fails to compile when a platform is added without a
 * card. The cards are function declarations further down, which are hoisted, so they can be named
 * here.
 */
const CARDS: Record<ConnectorPlatform, ComponentType<SectionProps>> = {
  feishu: FeishuCard,
  telegram: TelegramCard,
};

/** The chat programs through which the studio can be reached. */
export function ConnectorsSection(props: SectionProps) {
  // The empty dependency list ties loading and subscription to the section being open: they start
  // once it is mounted and end when it goes away.
  useEffect(() => {
    // getState reads the actions without making the section render again on store changes.
    const { loadStatus, loadUnauthorized, subscribeStatus } = useConnectorsStore.getState();
    void loadStatus();
    void loadUnauthorized();
    // Who wants to be let in writes to the bot, and comes back here.
    window.addEventListener('focus', loadUnauthorized);
    const unsubscribe = subscribeStatus();
    // removeEventListener needs the very function that was added, so loadUnauthorized is taken
    // from the store once and kept in this closure. Without this cleanup, another visit to the
    // section would add a second subscription.
    return () => {
      window.removeEventListener('focus', loadUnauthorized);
      unsubscribe();
    };
  }, []);

  return (
    <>
      {CONNECTOR_PLATFORMS.map((platform) => {
        // The capital letter matters: JSX would read a lower-case tag as an HTML element.
        const Card = CARDS[platform];
        return <Card key={platform} {...props} />;
      })}
      <PushCard {...props} />
    </>
  );
}

function FeishuCard(props: SectionProps) {
  const { t } = useTranslation();
  const platform = usePlatform('feishu', props);
  // appId may be unset and then shows as an empty field; domain has no fallback here.
  const { appId = '', domain } = platform.connectors.feishu;
  // The value type comes from the settings type, so an option that the settings can't hold is a
  // type error.
  const domains: { value: ConnectorSettings['feishu']['domain']; label: string }[] = [
    { value: 'feishu', label: t('settings.connectors.feishu.domainFeishu') },
    { value: 'lark', label: t('settings.connectors.feishu.domainLark') },
  ];
  return (
    <PlatformCard
      sign="飞"
      title={t('settings.connectors.feishu.title')}
      allowlistLabel={t('settings.connectors.allowlist.feishu')}
      platform={platform}
    >
      <TextField
        label="App ID"
        spellCheck={false}
        value={appId}
        onChange={(id) => platform.changeFeishu({ appId: id })}
      />
      <SecretField
        label="App Secret"
        placeholder={t('settings.connectors.secretPlaceholder')}
        platform={platform}
      />
      <FieldGroup label={t('settings.connectors.feishu.domain')}>
        <Select
          label={t('settings.connectors.feishu.domain')}
          value={domain}
          options={domains}
          onChange={(next) => platform.changeFeishu({ domain: next })}
        />
      </FieldGroup>
    </PlatformCard>
  );
}

function TelegramCard(props: SectionProps) {
  const { t } = useTranslation();
  const platform = usePlatform('telegram', props);
  return (
    <PlatformCard
      sign="TG"
      title={t('settings.connectors.telegram.title')}
      allowlistLabel={t('settings.connectors.allowlist.telegram')}
      platform={platform}
    >
      <SecretField
        label="Bot Token"
        placeholder={t('settings.connectors.telegram.tokenPlaceholder')}
        hint={t('settings.connectors.telegram.tokenHint')}
        platform={platform}
      />
    </PlatformCard>
  );
}
