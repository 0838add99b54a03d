type Translate = (key: string, values?: Record<string, string>) => string;

/** Words for the user where the model's service has failed; every other error keeps its own. */
export function explainModelError(error: string, translate: Translate): string {
  const [, status = ''] = /gateway (?:answered HTTP |reported an error \()(\d+)/.exec(error) ?? [];
  if (status === '401') return translate('failures.keyRefused', { message: error });
  if (/^(408|429|5..)$/.test(status)) return translate('failures.late', { message: error });
  if (error.includes('gateway sent an unreadable answer')) return translate('failures.nonsense');
  if (error.includes('calling the model gateway'))
    return translate('failures.unreachable', { message: error });
  return error;
}
