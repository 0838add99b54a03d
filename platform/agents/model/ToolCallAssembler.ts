export interface CallFragment {
  index?: number;
  id?: string | null;
  function?: { name?: string | null; arguments?: string | object | null };
}

export interface AssembledCall {
  name: string;
  /** JSON text as the model wrote it, perhaps broken. */
  args: string;
}

interface OpenCall extends AssembledCall {
  gatewayId: string;
  index: number | undefined;
}

/**
 * Puts the calls of a streamed step together from their fragments. Gateways omit and repeat ids and indexes, so a
 * fragment that names a function also begins a new call when the present one is already complete.
 */
export class ToolCallAssembler {
  readonly #open: OpenCall[] = [];

  /** Answers the calls that this fragment shows to be complete. */
  add(fragment: CallFragment): AssembledCall[] {
    const name = fragment.function?.name ?? '';
    const given = fragment.function?.arguments ?? '';
    const args = typeof given === 'string' ? given : JSON.stringify(given);
    const call = this.#callOf(fragment, name, args);
    if (call) {
      call.args += args;
      call.name ||= name;
      return [];
    }
    // In the order of the model: one that is not complete keeps back those after it.
    const incomplete = this.#open.findIndex((open) => !isJson(open.args));
    const complete = this.#open.splice(0, incomplete < 0 ? this.#open.length : incomplete);
    this.#open.push({ name, args, gatewayId: fragment.id ?? '', index: fragment.index });
    return complete.map(plain);
  }

  /** The calls that only the end of the step completes. */
  finish(): AssembledCall[] {
    return this.#open.splice(0).map(plain);
  }

  #callOf(fragment: CallFragment, name: string, args: string): OpenCall | undefined {
    const { index, id } = fragment;
    const call =
      index === undefined ? this.#open.at(-1) : this.#open.findLast((open) => open.index === index);
    if (!call || !name) return call;
    const anotherId = Boolean(id && call.gatewayId && id !== call.gatewayId);
    if (anotherId || (args !== '' && isJson(call.args))) return undefined;
    // Without any mark only the name tells: it may come alone, and a call may have no arguments.
    const isUnmarked = index === undefined && !id;
    const isComplete = isJson(call.args) || (call.args === '' && name !== call.name);
    return isUnmarked && isComplete ? undefined : call;
  }
}

function plain({ name, args }: OpenCall): AssembledCall {
  return { name, args };
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}
