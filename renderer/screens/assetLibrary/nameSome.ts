import { t } from '../../language';

const NAMED = 5;

/** The first of many, and how many others there are: what is asked or said of them stays in sight. */
export function nameSome(names: readonly string[]): string[] {
  const others = names.length - NAMED;
  return others > 1 ? [...names.slice(0, NAMED), t('assets.others', { count: others })] : [...names];
}
