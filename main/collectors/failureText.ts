import { translateMain } from '../requests';

/** Why something could not be collected, in the user's language. */
export function failureText(name: string, values?: Record<string, string>): string {
  return translateMain(`socialCollect.failures.${name}`, values);
}
