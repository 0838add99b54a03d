import { useState } from 'react';
import type { IpcResult } from '../../../../bridge';
import { messageOf } from '../../../../common/errors';
import { explainFeedError } from '../../../../common/feeds';
import { t } from '../../../language';

/** What a dialog sends off: whether it is on its way, and why it was refused. */
export function useSave() {
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState<string>();

  /** Answers the data of a success. `fallbackKey` names the words for a failure that has none. */
  async function save<Data>(request: () => Promise<IpcResult<Data>>, fallbackKey: string) {
    setSaving(true);
    setError(undefined);
    try {
      const answer = await request();
      if (answer.success) return { data: answer.data };
      setError(explainFeedError(answer.error, t) || t(fallbackKey));
    } catch (failure) {
      setError(explainFeedError(messageOf(failure, t(fallbackKey)), t));
    } finally {
      setSaving(false);
    }
    return undefined;
  }
  return { isSaving, error, setError, save };
}
