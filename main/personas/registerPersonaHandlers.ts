/*
 * Binds the persona channels of the bridge to the PersonaService it is given, mostly passing its
 * results straight through.
 */
import { IPC_CHANNELS } from '../../bridge';
import { registerIpcHandler } from '../requests';
import type { PersonaService } from './PersonaService';

/** These answer plainly; a failure of the service makes the request fail. */
export function registerPersonaHandlers(personas: PersonaService): void {
  const { persona } = IPC_CHANNELS;
  registerIpcHandler(persona.list, () => personas.list());
  registerIpcHandler(persona.get, (id) => personas.get(id));
  registerIpcHandler(persona.create, (input) => personas.create(input));
  // The id is split off because update spreads the patch over the stored persona before checking
  // the whole.
  registerIpcHandler(persona.update, ({ id, ...patch }) => personas.update(id, patch));
  // An unknown id gives success false, not an error.
  registerIpcHandler(persona.delete, async (id) => ({ success: await personas.delete(id) }));
  registerIpcHandler(persona.activate, async (id) => {
    await personas.activate(id);
    return { success: true };
  });
  registerIpcHandler(persona.export, (id) => personas.export(id));
  registerIpcHandler(persona.import, (text) => personas.import(text));
}
