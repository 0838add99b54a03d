import { useTranslation } from '../../language';
import { Field, TextField } from '../../widgets';
import { KeyCheckButton } from '../KeyCheckButton';
import { KeyInput } from '../KeyInput';
import { useKeyCheck } from '../useKeyCheck';

interface ServiceAccessProps {
  service: 'newApi' | 'searxng';
  baseUrl: string;
  apiKey: string;
  /** Without an address of its own the service is where the program expects it. */
  needsAddress?: boolean;
  onBaseUrl: (baseUrl: string) => void;
  onApiKey: (apiKey: string) => void;
  /** The service accepts the key. */
  onPassed?: () => void;
}

/** Where a service is, and the key that opens it. Both can be tried before they are saved. */
export function ServiceAccess(props: ServiceAccessProps) {
  const { service, baseUrl, apiKey, needsAddress = false, onBaseUrl, onApiKey, onPassed } = props;
  const { t } = useTranslation();
  const check = useKeyCheck({ key: apiKey, service, baseUrl, onPassed });
  const isIncomplete = !apiKey.trim() || (needsAddress && !baseUrl.trim());
  return (
    <div className="service-access">
      <TextField
        label={t('settings.baseUrl')}
        name={`${service}-address`}
        spellCheck={false}
        value={baseUrl}
        placeholder={t('settings.baseUrlPlaceholder')}
        onChange={(address) => {
          check.forget();
          onBaseUrl(address);
        }}
      />
      <div className="settings-fields">
        <Field
          label={t('settings.apiKey')}
          error={check.verdict === 'failed' && (check.reason || t('settings.notAccepted'))}
        >
          <KeyInput
            label={`${t(`settings.${service}`)} ${t('settings.apiKey')}`}
            value={apiKey}
            onChange={(key) => {
              check.forget();
              onApiKey(key);
            }}
          />
        </Field>
        <KeyCheckButton check={check} disabled={isIncomplete} />
      </div>
    </div>
  );
}
