import { messageOf } from '../../../common/errors';
import { MAX_EPISODES } from '../../../common/series';
import { t } from '../../language';

/** The main process refuses in single words that have their sentence in the tables; any other reason stays as it is. */
export function explainRefusal(error: unknown, fallbackKey = 'common.error'): string {
  const reason = messageOf(error, '');
  if (!reason) return t(fallbackKey);
  if (!/^[a-z]+(?:[A-Z][a-z]+)+$/.test(reason)) return reason;
  const key = `series.errors.${reason}`;
  const sentence = t(key, { max: MAX_EPISODES });
  return sentence === key ? reason : sentence;
}
