import type { Persona, PersonaInput, PersonaPatch, PersonaSummary } from '../../common/personas';

/** Failures reach the window as failed requests. */
export interface PersonaRequests {
  'persona:list': { ask: undefined; answer: PersonaSummary[] };
  'persona:get': { ask: string; answer: Persona | null };
  'persona:create': { ask: PersonaInput; answer: PersonaInput };
  /**
   * A description, or a field of `personality` or `character`, given without a value is cleared; templates and
   * prompts stay.
   */
  'persona:update': { ask: { id: string } & PersonaPatch; answer: PersonaInput };
  'persona:delete': { ask: string; answer: { success: boolean } };
  /** Nothing or an empty id leaves no persona active. */
  'persona:activate': { ask: string | undefined; answer: { success: boolean } };
  /** JSON text for "persona:import". */
  'persona:export': { ask: string; answer: string };
  'persona:import': { ask: string; answer: PersonaInput };
}
