/** A desktop notice, when the user allows them. */
export function showNotification(
  title: string,
  body = '',
  options: { silent?: boolean; reportOf?: string } = {},
): void {
  if (globalThis.Notification?.permission !== 'granted') return;
  appBridge.notification
    .show({ title, body, ...options })
    .catch((error) => console.warn('[showNotification] Not shown:', error));
}

/** Asks the user, once; afterwards the answer stands. */
export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return (await globalThis.Notification?.requestPermission().catch(() => 'denied' as const)) ?? 'denied';
}
