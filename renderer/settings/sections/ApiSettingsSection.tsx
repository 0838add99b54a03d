/*
 * Lets the user edit the gateway, the models and the web search, and places the proxy routes below
 * them. The values come from `localSettings`, and each card writes back through `setLocalSettings`
 * with an updater that copies the settings and replaces only its own fields. When the gateway's
 * access check passes, its models are listed with the address and key being edited, and the models
 * card offers them before anything is saved. Being signed in and having a hosted service decide
 * which hints, buttons and extra fields appear.
 */
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import type { GatewaySettings, ModelSettingKey } from '../../../common/settings';
import {
  MODEL_SETTING_TYPES,
  modelsOfType,
  musicModelOf,
  pickModelForSetting,
} from '../../../common/settings';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { MODEL_SETTING_LABEL_KEYS, offerModels, useProjectStore, useSettingsStore } from '../../stores';
import {
  Badge,
  Button,
  Field,
  LinkIcon,
  leavePage,
  ModelCombobox,
  ModelsIcon,
  Notice,
  RefreshIcon,
  SearchIcon,
  Spinner,
  TextField,
} from '../../widgets';
import { Card } from '../Card';
import { ProxyRoutesSection } from './ProxyRoutesSection';
import type { SectionProps } from './SectionProps';
import { ServiceAccess } from './ServiceAccess';
import './ApiSettingsSection.css';

/**
 * The order here is the order on screen. Each key also looks up the label and the model type, and
 * names the field of `newApi` that gets the choice. The music model is not among them: it has a
 * field of its own, for users who are not signed in.
 */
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
  const { baseUrl, apiKey } = props.localSettings.newApi;
  // The store's list, used until a gateway has been accepted here, and again whenever the address
  // no longer matches that one.
  const ofSaved = useSettingsStore((state) => state.gatewayModels);
  /** The gateway that has accepted a key last may not be saved yet. */
  const [accepted, setAccepted] = useState<{ baseUrl?: string; models: string[] }>();
  // The accepted models count only while the address is the one they came from. If gateway A was
  // accepted and the address is then edited to B, the list falls back to the store's; typing A
  // again brings A's models back without a new request.
  const gatewayModels = accepted && accepted.baseUrl === baseUrl ? accepted.models : ofSaved;
  // Runs once, when the section is shown, and calls the store directly because nothing here needs
  // to follow that method.
  useEffect(() => void useSettingsStore.getState().loadGatewayModels(), []);

  function listModels() {
    // Uses the values on screen, which may differ from the saved ones.
    const listing = useSettingsStore.getState().listGatewayModels({ baseUrl, apiKey });
    // The models are stored with the address they were asked from, so an answer that arrives after
    // a further edit is not shown for the wrong gateway. A failed listing changes nothing: the
    // models known so far stay on offer.
    listing.then(
      (models) => setAccepted({ baseUrl, models }),
      () => undefined,
    );
  }

  return (
    <>
      <GatewayCard {...props} onPassed={listModels} />
      <ModelsCard {...props} gatewayModels={gatewayModels} />
      <WebSearchCard {...props} />
      <ProxyRoutesSection {...props} />
    </>
  );
}

function GatewayCard({ localSettings, setLocalSettings, onPassed }: SectionProps & { onPassed: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  // Missing values become empty texts, so the inputs have a text to show from the start.
  const { baseUrl = '', apiKey = '' } = localSettings.newApi;

  // Merges into the settings as they are when the update runs, not as they were rendered, so two
  // changes in a row both last.
  function change(fields: Partial<GatewaySettings>) {
    setLocalSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...fields } }));
  }

  // The badge tells a signed-in user that the access comes from the account. The sign-in button is
  // offered only where there is a hosted service, and its navigation is handed to `leavePage`
  // instead of running at once.
  return (
    <Card
      icon={<LinkIcon />}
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
          hasHostedService() && (
            <Button onClick={() => leavePage(() => navigate('/account'))}>{t('account.signIn')}</Button>
          )
        )
      }
    >
      <ServiceAccess
        service="newApi"
        needsAddress
        baseUrl={baseUrl}
        apiKey={apiKey}
        onBaseUrl={(address) => change({ baseUrl: address })}
        onApiKey={(key) => change({ apiKey: key })}
        onPassed={onPassed}
      />
    </Card>
  );
}

function ModelsCard({
  localSettings,
  setLocalSettings,
  gatewayModels,
}: SectionProps & { gatewayModels: string[] }) {
  const { t } = useTranslation();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const { availableModels, modelsLoading, modelsError, refreshModels } = useSettingsStore();
  // A missing list counts as empty. The error notice needs this too: while chat models from an
  // earlier load are still there, a failed refresh shows no notice.
  const hasNoChatModel = modelsOfType(availableModels ?? [], 'chat').length === 0;

  // For a signed-out user of the hosted service, the text is put together from hints: with an
  // empty gateway list both appear, joined by a dot, and with three gateway models only the typing
  // hint is left, as `filter` drops the false entry. Choosing a model writes its key into `newApi`
  // and leaves the other fields alone.
  return (
    <Card
      icon={<ModelsIcon />}
      title={t('settings.models.title')}
      text={
        isLoggedIn || !hasHostedService()
          ? t('settings.models.desc')
          : [gatewayModels.length === 0 && t('settings.models.loginRequired'), t('settings.models.typeHint')]
              .filter(Boolean)
              .join(' · ')
      }
      action={
        // The list is the hosted one. A failure stays in the store, and shows below.
        hasHostedService() && (
          <Button disabled={modelsLoading} onClick={() => refreshModels().catch(() => {})}>
            {modelsLoading ? <Spinner /> : <RefreshIcon />}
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
              models={offerModels(MODEL_SETTING_TYPES[key], gatewayModels, availableModels)}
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
        {!isLoggedIn && <OwnGatewayFields {...{ localSettings, setLocalSettings, gatewayModels }} />}
      </div>
    </Card>
  );
}

/** What an account brings along, and the user's own gateway does not tell. */
function OwnGatewayFields({
  localSettings: { newApi },
  setLocalSettings,
  gatewayModels,
}: SectionProps & { gatewayModels: string[] }) {
  const { t } = useTranslation();
  // The same merge as in the gateway card, since both write to `newApi`; replacing the object
  // would lose the address and key.
  const change = (fields: Partial<GatewaySettings>) =>
    setLocalSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...fields } }));
  // The gateway gives bare ids, while the combobox takes full model entries, so the rest is filled
  // in. The type is the same for every id and says nothing about the model: the whole list is
  // passed on for music, not a selection.
  const models = gatewayModels.map((id) => ({
    id,
    displayName: id,
    type: 'sfx' as const,
    tags: [],
    sortOrder: 0,
  }));
  // `musicModelOf` decides what the first field shows, while the second shows the stored voices or
  // stays empty when there are none.
  return (
    <>
      <Field label={t('settings.musicModel')}>
        <ModelCombobox
          label={t('settings.musicModel')}
          models={models}
          value={musicModelOf(newApi)}
          onChange={(musicModel) => change({ musicModel })}
        />
      </Field>
      <TextField
        label={t('settings.ownVoices')}
        name="newApi-voices"
        spellCheck={false}
        value={newApi.ownVoices ?? ''}
        placeholder={t('settings.ownVoicesPlaceholder')}
        onChange={(ownVoices) => change({ ownVoices })}
      />
    </>
  );
}

function WebSearchCard({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  // The key is named `key` in these settings, not `apiKey` as for the gateway, so it is renamed on
  // its way into `ServiceAccess` and back again in `onApiKey`.
  const { key = '', baseUrl = '' } = localSettings.searxng;

  // Takes its type from the settings themselves, so it follows when a field is added there.
  function change(fields: Partial<typeof localSettings.searxng>) {
    setLocalSettings((settings) => ({ ...settings, searxng: { ...settings.searxng, ...fields } }));
  }

  // Unlike the gateway card, this one passes neither `needsAddress` nor `onPassed`: no model list
  // depends on the result of its check.
  return (
    <Card
      icon={<SearchIcon />}
      title={
        <>
          {t('settings.searxng')}
          <Badge>{t('settings.manualConfig')}</Badge>
        </>
      }
      text={t('settings.searxngDesc')}
    >
      <ServiceAccess
        service="searxng"
        baseUrl={baseUrl}
        apiKey={key}
        onBaseUrl={(address) => change({ baseUrl: address })}
        onApiKey={(next) => change({ key: next })}
      />
    </Card>
  );
}
