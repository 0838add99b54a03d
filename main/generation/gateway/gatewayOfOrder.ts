import { type BackgroundTask, UNFINISHED } from '../../../common/tasks';
import { supabaseAuthService } from '../../account';
import { gatewayRoot } from '../../remote';
import {
  forgetOrderKeys,
  keepOrderKey,
  ownGatewayStandsIn,
  payerAt,
  readOrderKey,
  readOwnCredentials,
  renewNewApiCredentials,
  resolveNewApiCredentials,
} from '../../settings';
import { ServiceLocked, taskQueueService } from '../../tasks';
import { type Gateway, gatewayAt, withGateway } from './openGateway';

/** The gateway that has taken an order, as it is stored with the order: never with its key. */
export interface GatewayOfOrder {
  address: string;
  /** Whose account pays, when the account gave the gateway. */
  accountId?: string;
  /** Where the key store keeps the key, when the gateway is the user's own. */
  keyId?: string;
}

/** The model that an order names is one of another gateway: here the name means nothing, or something else. */
class ModelElsewhere extends Error {
  override readonly name = 'ModelElsewhere';
}

/**
 * Throws for an order whose model belongs to another gateway than this one. `modelOf` is the account whose gateway knows
 * the model, "" for the user's own gateway; without it the order names none, or comes from an earlier version. While the
 * account is silent the user's own gateway takes its orders, too.
 */
export function requireGatewayOf(modelOf: unknown, gateway: Pick<Gateway, 'accountId'>): void {
  if (typeof modelOf !== 'string' || modelOf === payerAt(gateway)) return;
  throw new ModelElsewhere('The order names a model of another gateway');
}

/** What the answer to an order says where the user's own gateway pays in place of a silent account. */
export function noteStandIn({ accountId }: Pick<Gateway, 'accountId'>): { ownGatewayPaid?: true } {
  return !accountId && ownGatewayStandsIn() ? { ownGatewayPaid: true } : {};
}

/**
 * As `withGateway`, for what is paid for and has to be asked for, or fetched, later: the answer names the gateway. See
 * `requireGatewayOf` for `modelOf`.
 */
export function orderAtGateway<Answer extends object>(
  order: (gateway: Gateway) => Promise<Answer>,
  modelOf?: unknown,
): Promise<Answer & { gateway: GatewayOfOrder }> {
  return withGateway(async (gateway) => {
    requireGatewayOf(modelOf, gateway);
    const { root: address, apiKey, accountId } = gateway;
    // A key store that takes nothing keeps nobody from ordering: then the key of the settings has to do.
    const keyId = accountId ? undefined : await keepOrderKey(address, apiKey).catch(() => undefined);
    const note = noteStandIn(gateway);
    return { ...(await order(gateway)), ...note, gateway: { address, accountId, keyId } };
  });
}

/**
 * Works with the gateway that has taken an order and with no other, whichever is in use now. Orders of earlier versions
 * name none, and belong to the one in use. Fails with `ServiceLocked` while its key cannot be had.
 */
export function withGatewayOfOrder<Answer>(
  taker: GatewayOfOrder | undefined,
  work: (gateway: Gateway) => Promise<Answer>,
): Promise<Answer> {
  if (!taker) return withGateway(work);
  const open = taker.accountId ? openForAccount : openOwn;
  return withGateway(work, (refusedKey) => open(taker, refusedKey));
}

async function openForAccount({ address, accountId }: GatewayOfOrder, refusedKey?: string): Promise<Gateway> {
  const present = await (refusedKey ? renewNewApiCredentials(refusedKey) : resolveNewApiCredentials());
  if (present.accountId === accountId) return gatewayAt(address, present.apiKey, accountId);
  const { user } = await supabaseAuthService.getCurrentSession();
  const isSilent = user ? user.id === accountId : supabaseAuthService.isOutOfReach;
  throw isSilent
    ? new ServiceLocked('The account gives no gateway key now', 'ACCOUNT_SILENT')
    : new ServiceLocked('The account that has ordered this is signed out', 'ACCOUNT_SIGNED_OUT');
}

async function openOwn({ address, keyId }: GatewayOfOrder, refusedKey?: string): Promise<Gateway> {
  const kept = keyId && !refusedKey ? await readOrderKey(keyId, address) : undefined;
  if (kept) return gatewayAt(address, kept);
  const present = await readOwnCredentials();
  if (present.apiKey && gatewayRoot(present.baseUrl) === address) return gatewayAt(address, present.apiKey);
  throw new ServiceLocked(address, 'GATEWAY_KEY_GONE');
}

/** A key of the user's own gateway is kept no longer than something is on order with it. */
export function forgetUnusedOrderKeys(): Promise<void> {
  // Thousands may wait for their turn, and those at work answer as a rule.
  const isInUse = (keyId: string) =>
    UNFINISHED.toReversed().some((status) =>
      taskQueueService.getQueue({ status }).some((task) => needsKey(task, keyId)),
    );
  return forgetOrderKeys(isInUse);
}

function needsKey({ result = {} }: BackgroundTask, keyId: string): boolean {
  const { order, orderedAt } = result as { order?: { gateway?: GatewayOfOrder }; orderedAt?: number };
  // Whatever is on its way may have gone out with any of them.
  return order ? order.gateway?.keyId === keyId : !!orderedAt;
}
