import { isRefusedFor } from './GatewayError';

/** How to order a field in another way where the service refuses the wish. */
export interface Compromise<Value> {
  /** How refusals speak of the field. */
  words: RegExp;
  /** What to order in its place, by the service's own words; the wish itself where there is nothing else. */
  instead(wish: Value, refusal: string): Value;
}

/** What services have taken in place of a wish, until the program ends: the next order need not be refused first. */
const taken = new Map<string, unknown>();

/**
 * Places an order whose fields a service may refuse: once more for each that it does, in the way that the compromise for it
 * offers. A refused order is not paid; after any other failure nothing goes out again. `service` names gateway and model.
 */
export async function orderAsTaken<Form extends object, Answer>(
  service: readonly string[],
  wish: Form,
  compromises: { [Field in keyof Form]?: Compromise<Form[Field]> },
  send: (form: Form) => Promise<Answer>,
): Promise<Answer> {
  const fields = Object.keys(compromises) as (keyof Form)[];
  const keyOf = (field: keyof Form) => JSON.stringify([...service, field, wish[field]]);
  const form = { ...wish };
  for (const field of fields) {
    if (taken.has(keyOf(field))) form[field] = taken.get(keyOf(field)) as Form[typeof field];
  }
  const changed = new Set<keyof Form>();
  for (;;) {
    try {
      const answer = await send({ ...form });
      for (const field of changed) taken.set(keyOf(field), form[field]);
      return answer;
    } catch (error) {
      const field = fields.find(
        (name) =>
          !changed.has(name) && form[name] !== undefined && isRefusedFor(error, compromises[name]!.words),
      );
      if (!field) throw error;
      const next = compromises[field]!.instead(wish[field], (error as Error).message);
      if (next === form[field]) throw error;
      form[field] = next;
      changed.add(field);
    }
  }
}
