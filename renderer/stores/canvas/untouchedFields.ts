import { isSame } from '../../../common/json';

type Data = Record<string, unknown>;

/** Of a patch that was long in the making: the fields that nobody has changed since the node's data were `before`. */
export function untouchedFields(patch: Data, before: Data, now: Data = {}): Data {
  return Object.fromEntries(Object.entries(patch).filter(([field]) => isSame(now[field], before[field])));
}
