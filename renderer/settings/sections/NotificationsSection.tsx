/*
 * Holds two separate things: the user's wish for desktop notifications, which is part of the
 * settings, and the permission to show them, which is not. The switch edits the first through
 * setLocalSettings; the button asks for the second and shows the answer as soon as it comes.
 * Neither waits for the other.
 */
import { useState } from 'react';
import { useTranslation } from '../../language';
import { requestNotificationPermission } from '../../stores';
import { BellIcon, Button, GlobeIcon, Switch } from '../../widgets';
import { Card, Row } from '../Card';
import type { SectionProps } from './SectionProps';

export function NotificationsSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  // Read once when the section opens, and after that changed by the button's answer. Where the
  // Notification API is missing, it counts as denied.
  const [permission, setPermission] = useState(() => globalThis.Notification?.permission ?? 'denied');
  // The permission picks the text: 'granted' becomes settings.permissionGranted, so each state
  // needs a translation under such a key.
  const permissionKey = `settings.permission${permission[0]?.toUpperCase()}${permission.slice(1)}`;

  return (
    <>
      <Card icon={<BellIcon />} title={t('settings.desktopNotifications')}>
        <Row label={t('settings.enableNotifications')} hint={t('settings.enableNotificationsDesc')}>
          <Switch
            label={t('settings.enableNotifications')}
            checked={localSettings.notifications?.enabled ?? false}
            onChange={(enabled) =>
              setLocalSettings((settings) => ({ ...settings, notifications: { enabled } }))
            }
          />
        </Row>
      </Card>
      <Card icon={<GlobeIcon />} title={t('settings.notificationPermission')}>
        <Row label={t('settings.browserPermission')} hint={t(permissionKey)}>
          <Button
            disabled={permission === 'granted'}
            onClick={async () => setPermission(await requestNotificationPermission())}
          >
            {t('settings.requestPermission')}
          </Button>
        </Row>
      </Card>
    </>
  );
}
