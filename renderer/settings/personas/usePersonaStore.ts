import { create } from 'zustand';
import type { Persona, PersonaInput, PersonaPatch, PersonaSummary } from '../../../common/personas';

interface PersonaStore {
  personas: PersonaSummary[];
  activeId: string | null;
  loading: boolean;
  load(): Promise<void>;
  get(id: string): Promise<Persona | null>;
  create(content: PersonaInput): Promise<void>;
  update(id: string, content: PersonaPatch): Promise<void>;
  remove(id: string): Promise<void>;
  /** An empty id leaves no persona active. */
  activate(id: string): Promise<void>;
  exportPersona(id: string): Promise<string>;
  importPersona(text: string): Promise<void>;
}

/** What was changed is changed, also when the list cannot be read again: nobody should have to do it twice. */
function reload(): Promise<void> {
  return usePersonaStore
    .getState()
    .load()
    .catch((error) => console.error('[usePersonaStore] Personas not reloaded:', error));
}

/** The creator profiles of the agents. A refused request fails with the reason and changes nothing here. */
export const usePersonaStore = create<PersonaStore>((set) => ({
  personas: [],
  activeId: null,
  loading: false,
  async load() {
    set({ loading: true });
    try {
      const [personas, settings] = await Promise.all([appBridge.persona.list(), appBridge.settings.get()]);
      set({ personas, activeId: (settings.success && settings.data.activePersonaId) || null });
    } finally {
      set({ loading: false });
    }
  },
  get: (id) => appBridge.persona.get(id),
  async create(content) {
    await appBridge.persona.create(content);
    await reload();
  },
  async update(id, content) {
    await appBridge.persona.update({ id, ...content });
    await reload();
  },
  async remove(id) {
    await appBridge.persona.delete(id);
    await reload();
  },
  async activate(id) {
    await appBridge.persona.activate(id);
    set({ activeId: id || null });
  },
  exportPersona: (id) => appBridge.persona.export(id),
  async importPersona(text) {
    await appBridge.persona.import(text);
    await reload();
  },
}));
