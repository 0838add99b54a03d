import { RefreshCw } from 'lucide-react';
import { useNavigate } from 'react-router';
import type { GatewaySettings, ModelSettingKey } from '../../../common/settings';
import { MODEL_SETTING_TYPES, modelsOfType, pickModelForSetting } from '../../../common/settings';
import { useTranslation } from '../../language';
import { MODEL_SETTING_LABEL_KEYS, useProjectStore, useSettingsStore } from '../../stores';
import { Badge, Button, Field, Input, ModelCombobox, Notice, Spinner } from '../../widgets';
import { KeyCheckButton } from '../KeyCheckButton';
import { KeyInput } from '../KeyInput';
import { useKeyCheck } from '../useKeyCheck';
import { Card } from './Card';
import { ProxyRoutesSection } from './ProxyRoutesSection';
import type { SectionProps } from './SectionProps';
import './ApiSettingsSection.css';

const MODEL_FIELDS: ModelSettingKey[] = [
  'chatModel',
  'visionModel',
  'imageModel',
  'videoModel',
  'ttsModel',
  'sfxModel',
  'voiceCloneModel',
  'observerModel',
];

/** Which services the studio works with, and which of their models. */
export function ApiSettingsSection(props: SectionProps) {
  return (
    <>
      <GatewayCard {...props} />
      <ModelsCard {...props} />
      <WebSearchCard {...props} />
      <ProxyRoutesSection {...props} />
    </>
  );
}

function GatewayCard({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const { baseUrl = '', apiKey = '' } = localSettings.newApi;
  const check = useKeyCheck({ key: apiKey, service: 'newApi', baseUrl });

  function change(fields: Partial<GatewaySettings>) {
    check.forget();
    setLocalSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...fields } }));
  }

  return (
    <Card
      title={t('settings.newApi')}
      text={
        <>
          {t('settings.newApiDesc')}
          <br />
          {t(isLoggedIn ? 'settings.gateway.signedInHint' : 'settings.gateway.signedOutHint')}
        </>
      }
      action={
        isLoggedIn ? (
          <Badge tone="success">{t('settings.gateway.fromAccount')}</Badge>
        ) : (
          <Button onClick={() => navigate('/account')}>{t('account.signIn')}</Button>
        )
      }
    >
      <Field label={t('settings.baseUrl')}>
        <Input
          name="gateway-address"
          spellCheck={false}
          value={baseUrl}
          placeholder={t('settings.baseUrlPlaceholder')}
          onChange={(event) => change({ baseUrl: event.target.value })}
        />
      </Field>
      <div className="api-section__key">
        <Field label={t('settings.apiKey')} error={check.reason}>
          <KeyInput
            label={`${t('settings.newApi')} ${t('settings.apiKey')}`}
            value={apiKey}
            onChange={(next) => change({ apiKey: next })}
          />
        </Field>
        <KeyCheckButton check={check} disabled={!apiKey.trim() || !baseUrl.trim()} />
      </div>
    </Card>
  );
}

function ModelsCard({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const { availableModels, modelsLoading, modelsError, refreshModels } = useSettingsStore();
  const catalog = availableModels ?? [];
  const hasNoChatModel = modelsOfType(catalog, 'chat').length === 0;

  return (
    <Card
      title={t('settings.models.title')}
      text={
        isLoggedIn
          ? t('settings.models.desc')
          : `${t('settings.models.loginRequired')} · ${t('settings.models.typeHint')}`
      }
      action={
        isLoggedIn && (
          // A failure stays in the store, and shows below.
          <Button disabled={modelsLoading} onClick={() => refreshModels().catch(() => {})}>
            {modelsLoading ? <Spinner /> : <RefreshCw size={14} />}
            {t(modelsLoading ? 'settings.models.loading' : 'settings.models.refresh')}
          </Button>
        )
      }
    >
      {modelsError && hasNoChatModel && (
        <Notice tone="danger">{t('settings.models.unavailable', { reason: modelsError })}</Notice>
      )}
      <div className="api-section__models">
        {MODEL_FIELDS.map((key) => (
          <Field key={key} label={t(MODEL_SETTING_LABEL_KEYS[key])}>
            <ModelCombobox
              label={t(MODEL_SETTING_LABEL_KEYS[key])}
              loading={modelsLoading}
              models={modelsOfType(catalog, MODEL_SETTING_TYPES[key])}
              value={pickModelForSetting(key, localSettings.newApi, availableModels)}
              onChange={(model) =>
                setLocalSettings((settings) => ({
                  ...settings,
                  newApi: { ...settings.newApi, [key]: model },
                }))
              }
            />
          </Field>
        ))}
      </div>
    </Card>
  );
}

function WebSearchCard({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const { key = '', baseUrl = '' } = localSettings.searxng;
  const check = useKeyCheck({ key, service: 'searxng', baseUrl });

  function change(fields: Partial<typeof localSettings.searxng>) {
    check.forget();
    setLocalSettings((settings) => ({ ...settings, searxng: { ...settings.searxng, ...fields } }));
  }

  return (
    <Card title={t('settings.searxng')} text={t('settings.searxngDesc')}>
      <Field label={t('settings.baseUrl')}>
        <Input
          spellCheck={false}
          value={baseUrl}
          placeholder={t('settings.baseUrlPlaceholder')}
          onChange={(event) => change({ baseUrl: event.target.value })}
        />
      </Field>
      <div className="api-section__key">
        <Field label={t('settings.apiKey')} error={check.reason}>
          <KeyInput
            label={`${t('settings.searxng')} ${t('settings.apiKey')}`}
            value={key}
            onChange={(next) => change({ key: next })}
          />
        </Field>
        <KeyCheckButton check={check} disabled={!key.trim()} />
      </div>
    </Card>
  );
}
