import type { ModelSettingKey } from '../../../common/settings';
import type { ModelExchange } from '../../../common/tasks';
import { GatewayError } from '../../remote';
import { findOtherModel } from '../../settings';
import type { TaskRunContext } from '../../tasks';
import type { Gateway } from './openGateway';

/** What the answer to an order, and the result of its task, say of the model. */
export interface OrderFromOtherModel {
  /** The service does not know the one that was ordered. */
  otherModel?: ModelExchange;
}

/**
 * Places an order, and once more with the model of the settings where the gateway does not know the ordered one: a node keeps
 * the name from its first order, whichever gateway is in use since. Nothing is paid for a refused order. A task that fails
 * for its model keeps the name that was refused last.
 */
export async function orderFromKnownModel<Answer extends object>(
  { key, model, gateway }: { key: ModelSettingKey | undefined; model: string; gateway: Gateway },
  order: (model: string) => Promise<Answer>,
  { remember }: Pick<TaskRunContext, 'remember'>,
): Promise<Answer & OrderFromOtherModel> {
  const findOther = async (refused: string, error: unknown) => {
    if (!(error instanceof GatewayError)) return undefined;
    const words = `${error.message} ${error.named.code ?? ''}`;
    return findOtherModel({ key, model: refused, gateway }, words);
  };
  try {
    return await order(model);
  } catch (refusal) {
    const other = await findOther(model, refusal);
    if (other === '') remember({ refusedModel: model });
    if (!other) throw refusal;
    try {
      return { ...(await order(other)), otherModel: { ordered: model, taken: other } };
    } catch (error) {
      if ((await findOther(other, error)) !== undefined) remember({ refusedModel: other });
      throw error;
    }
  }
}
