import { translateMain } from '../requests';
import { ownGatewayStandsIn } from '../settings';

/** The line before a reply for which the user's own gateway pays, only since the account's service does not answer. */
export function tellWhoPays(): string {
  return ownGatewayStandsIn() ? `> ${translateMain('failures.ownGatewayPays')}\n\n` : '';
}
