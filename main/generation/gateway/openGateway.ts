import { messageOf } from '../../../common/errors';
import { gatewayRoot } from '../../remote';
import { hasHostedService } from '../../service-config';
import { isAccountSilent, renewNewApiCredentials, resolveNewApiCredentials } from '../../settings';
import { ServiceLocked } from '../../tasks';

export interface Gateway {
  baseUrl: string;
  apiKey: string;
  /** The base address without its "/v1". */
  root: string;
  /** The key for requests: it goes to the gateway's own origin only. */
  auth: { value: string; origin: string };
  /** Missing for the user's own gateway. */
  accountId?: string;
}

/** The gateway refuses the key, also the one that the account gives now. */
export class KeyRefused extends Error {
  override readonly name = 'KeyRefused';
  readonly status = 401;
}

/** Where media are ordered now: the account's gateway, else the one of the settings. Asked for anew with each request. */
export async function openGateway(refusedKey?: string): Promise<Gateway> {
  const { baseUrl, apiKey, accountId } = await (refusedKey
    ? renewNewApiCredentials(refusedKey)
    : resolveNewApiCredentials());
  if (!apiKey && isAccountSilent()) {
    throw new ServiceLocked('The account gives no gateway key now', 'ACCOUNT_DOWN');
  }
  if (!apiKey) {
    const orSignIn = hasHostedService() ? 'log in or ' : '';
    throw notSetUp(`No API key configured. Please ${orSignIn}configure New API settings.`);
  }
  if (!gatewayRoot(baseUrl)) throw notSetUp('Please configure NewApi Base URL in settings');
  return gatewayAt(baseUrl, apiKey, accountId);
}

export function gatewayAt(baseUrl: string, apiKey: string, accountId?: string): Gateway {
  const root = gatewayRoot(baseUrl);
  return { baseUrl, apiKey, root, auth: { value: `Bearer ${apiKey}`, origin: root }, accountId };
}

/** A job that is under way waits until somebody signs in again. */
function notSetUp(message: string): Error {
  return new ServiceLocked(message, 'GATEWAY_NOT_SET_UP');
}

/**
 * Works with the gateway. A refused key (status 401) was replaced elsewhere, as a rule: the work is done once more
 * with the present one, at the address that it belongs to. A refusal takes no order, so this never orders twice.
 */
export async function withGateway<Answer>(
  work: (gateway: Gateway) => Promise<Answer>,
  open: typeof openGateway = openGateway,
): Promise<Answer> {
  const gateway = await open();
  try {
    return await work(gateway);
  } catch (error) {
    if (statusOf(error) !== 401) throw error;
    const renewed = await open(gateway.apiKey);
    if (renewed.apiKey !== gateway.apiKey || renewed.root !== gateway.root) {
      try {
        return await work(renewed);
      } catch (again) {
        if (statusOf(again) !== 401) throw again;
      }
    }
    throw new KeyRefused(messageOf(error), { cause: error });
  }
}

function statusOf(error: unknown): unknown {
  return (error as { status?: unknown } | undefined)?.status;
}
