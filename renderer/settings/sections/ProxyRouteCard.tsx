/*
 * Edits one proxy route on a card. The card keeps no copy of the route: a change is laid over the
 * route from the props, the whole goes to onUpdate, and the parent passes the result back. Its own
 * state is whether the extra headers are unfolded. The headers take a less direct path: they are
 * edited as text, which ExtraHeaders keeps to itself, and reach the route once readExtraHeaders
 * can make sense of it.
 */
import { useState } from 'react';
import type { ProxyRouteConfig } from '../../../common/settings';
import { useTranslation } from '../../language';
import {
  CaretDownIcon,
  CaretRightIcon,
  Field,
  IconButton,
  joinClassNames,
  Switch,
  TextArea,
  TextField,
  TrashIcon,
} from '../../widgets';
import { Card } from '../Card';
import { KeyInput } from '../KeyInput';
import { readExtraHeaders } from './proxyRoutes';

interface ProxyRouteCardProps {
  /**
   * Its endpoint is shown as a heading and can't be edited here.
   */
  route: ProxyRouteConfig;
  /**
   * Gets the complete route, not just the changed fields, so the parent can put it in place of the
   * old one.
   */
  onUpdate: (route: ProxyRouteConfig) => void;
  onRemove: () => void;
}

export function ProxyRouteCard({ route, onUpdate, onRemove }: ProxyRouteCardProps) {
  const { t } = useTranslation();
  // Folding the headers away unmounts ExtraHeaders, and its text goes with it; unfolding starts
  // again from the headers in the route.
  const [showsHeaders, setShowsHeaders] = useState(false);
  const change = (fields: Partial<ProxyRouteConfig>) => onUpdate({ ...route, ...fields });

  // A route that is off just gets another class. Its fields stay editable, so it can be filled in
  // before it is switched on.
  return (
    <Card>
      <div className={joinClassNames('proxy-route__head', !route.enabled && 'proxy-route--off')}>
        <code>{route.endpoint}</code>
        <Switch
          label={`${t('settings.enabled')} ${route.endpoint}`}
          checked={route.enabled}
          onChange={(enabled) => change({ enabled })}
        />
        <IconButton label={t('common.remove')} onClick={onRemove}>
          <TrashIcon />
        </IconButton>
      </div>
      <div className={route.enabled ? undefined : 'proxy-route--off'}>
        <div className="proxy-route__fields">
          <TextField
            label={t('settings.provider')}
            value={route.provider}
            placeholder={t('settings.providerPlaceholder')}
            onChange={(provider) => change({ provider })}
          />
          <TextField
            label={t('settings.model')}
            value={route.model}
            placeholder={t('settings.modelPlaceholder')}
            onChange={(model) => change({ model })}
          />
          <TextField
            label={t('settings.baseUrl')}
            value={route.baseUrl}
            placeholder={t('settings.baseUrlPlaceholder')}
            onChange={(baseUrl) => change({ baseUrl })}
          />
          <Field label={t('settings.apiKey')}>
            <KeyInput
              hidden
              label={`${route.endpoint} ${t('settings.apiKey')}`}
              value={route.apiKey}
              onChange={(apiKey) => change({ apiKey })}
            />
          </Field>
          <div className="proxy-route__headers">
            <button
              type="button"
              className="proxy-routes__toggle"
              aria-expanded={showsHeaders}
              onClick={() => setShowsHeaders(!showsHeaders)}
            >
              {showsHeaders ? <CaretDownIcon /> : <CaretRightIcon />}
              {t('settings.extraHeaders')}
            </button>
            {showsHeaders && (
              <ExtraHeaders
                headers={route.extraHeaders}
                onChange={(extraHeaders) => change({ extraHeaders })}
              />
            )}
          </div>
        </div>
      </div>
    </Card>
  );
}

/** Headers as JSON. The typed text stays as it is; the route gets each state of it that can be read. */
function ExtraHeaders(props: {
  /**
   * Undefined for a route without extra headers, which starts with an empty text.
   */
  headers: Record<string, string> | undefined;
  onChange: (headers: Record<string, string>) => void;
}) {
  const { t } = useTranslation();
  // Set up once on mounting. Were the text derived from the headers on each render, a typed
  // {"a":"1"} would be spread over three lines under the cursor, and a half-typed state could not
  // be shown at all.
  const [text, setText] = useState(() => (props.headers ? JSON.stringify(props.headers, null, 2) : ''));
  // Undefined is the sign for unreadable; it brings up the error without touching the text.
  const isReadable = readExtraHeaders(text) !== undefined;
  return (
    <Field
      label={<span className="tl-visually-hidden">{t('settings.extraHeaders')}</span>}
      hint={t('settings.extraHeadersDesc')}
      error={!isReadable && t('settings.extraHeadersInvalid')}
    >
      <TextArea
        rows={3}
        spellCheck={false}
        aria-invalid={!isReadable}
        value={text}
        placeholder={t('settings.extraHeadersPlaceholder')}
        onChange={(event) => {
          // Set whether or not the text can be read; the controlled field would otherwise refuse
          // the keystroke.
          setText(event.target.value);
          const headers = readExtraHeaders(event.target.value);
          // While the text can't be read, the route keeps the last headers that could. An empty
          // object passes this test, so it can replace earlier headers.
          if (headers) props.onChange(headers);
        }}
      />
    </Field>
  );
}
