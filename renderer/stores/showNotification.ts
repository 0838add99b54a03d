/** A desktop notice, when the user allows them. */
export function showNotification(title: string, body = '', options: { silent?: boolean } = {}): void {
  if (globalThis.Notification?.permission !== 'granted') return;
  appBridge.notification
    .show({ title, body, silent: options.silent })
    .catch((error) => console.warn('[showNotification] Not shown:', error));
}
