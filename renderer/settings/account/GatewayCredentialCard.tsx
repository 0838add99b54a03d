/*
 * Shows the key and address of the gateway with a badge for their source and a button to check
 * them. The outer card chooses between placeholder, error and credentials; the inner part holds
 * the focus state and the key check. Both values are masked for display, while the check gets the
 * full address.
 */
import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { AccountCheckIcon, AccountClockIcon, Badge, Button, Field, Input } from '../../widgets';
import { Card, Row } from '../Card';
import { KeyCheckButton } from '../KeyCheckButton';
import { useKeyCheck } from '../useKeyCheck';
import { maskGatewayKey, maskGatewayUrl } from './accountFormats';
import './GatewayCredentialCard.css';

interface GatewayCredentialCardProps {
  /**
   * With null there is no badge at all.
   */
  source: 'supabase' | 'local' | null;
  /** A preview: the key itself never comes to a window. */
  apiKey: string;
  /**
   * Shown in full only while its field has the focus.
   */
  baseUrl: string;
  loading: boolean;
  /**
   * Takes the place of the credentials, but only once loading is over.
   */
  error: string | null;
  onRetry: () => void;
}

/** The gateway that is in use now, wherever its key comes from. */
export function GatewayCredentialCard(props: GatewayCredentialCardProps) {
  const { t } = useTranslation();
  const title = (
    <>
      {t('account.credential.title')}
      {props.source === 'supabase' && (
        <Badge tone="success">
          <AccountCheckIcon />
          {t('account.credential.hosted')}
        </Badge>
      )}
      {props.source === 'local' && <Badge>{t('account.credential.manual')}</Badge>}
    </>
  );
  return (
    <Card icon={<KeyRound size={16} />} title={title}>
      {props.loading ? (
        <div className="account-placeholder gateway-credential__placeholder" aria-busy />
      ) : props.error ? (
        <Row label={<span role="alert">{props.error}</span>}>
          <Button onClick={props.onRetry}>{t('common.retry')}</Button>
        </Row>
      ) : (
        <Credential apiKey={props.apiKey} baseUrl={props.baseUrl} />
      )}
    </Card>
  );
}

/**
 * Mounted only when there is neither loading nor an error, so a reload starts it with fresh focus
 * and check states. A preview that ends in "9f3c" reads "sk-****9f3c"; an empty one stays empty
 * and disables the check.
 */
function Credential({ apiKey, baseUrl }: { apiKey: string; baseUrl: string }) {
  // Without the focus "abcdefghijklmnopqrst" reads "abcdefghij****qrst"; an address of 14
  // characters or fewer is never shortened.
  const [isFocused, setIsFocused] = useState(false);
  // An empty key stands for the one in use.
  const check = useKeyCheck({ key: '', service: 'newApi', baseUrl });
  // A failed check puts its reason at the URL field, whichever of the two values was at fault.
  return (
    <div className="settings-fields gateway-credential">
      <Field label="Key">
        <Input readOnly value={maskGatewayKey(apiKey)} />
      </Field>
      <Field label="URL" error={check.reason}>
        <Input
          readOnly
          value={isFocused ? baseUrl : maskGatewayUrl(baseUrl)}
          onFocus={() => setIsFocused(true)}
          onBlur={() => setIsFocused(false)}
        />
      </Field>
      <KeyCheckButton check={check} disabled={!apiKey || !baseUrl} runningIcon={<AccountClockIcon />} />
    </div>
  );
}
