import { randomUUID } from 'node:crypto';
import { prettifyError } from 'zod';
import {
  type Persona,
  type PersonaInput,
  type PersonaPatch,
  type PersonaSummary,
  personaInputSchema,
} from '../../common/personas';
import type { Database } from '../../platform/database';
import { withKeyedLock } from '../../platform/files';
import { mainLanguage } from '../requests';
import { updateSettings } from '../settings';
import { DEFAULT_PERSONAS } from './defaultPersonas';
import { giveToAgents } from './describePersona';
import { ENGLISH_PERSONAS } from './englishPersonas';

/** The part of a persona that the table keeps as JSON. */
type PersonaModules = Partial<Omit<Persona, 'name' | 'description'>>;

interface PersonaRow {
  id: string;
  name: string;
  description: string;
  modules: string;
  is_default: number;
  version: string;
  updated_at: number;
}

interface ActivePersonaHooks {
  onActiveChange(persona: Persona | undefined): void;
  onPersistActiveId(id: string | undefined): Promise<unknown>;
}

const inSettings: ActivePersonaHooks = {
  onActiveChange(persona) {
    giveToAgents(persona);
    console.info('[Persona] Active persona changed:', persona?.name ?? 'none');
  },
  onPersistActiveId: (activePersonaId) => updateSettings((settings) => ({ ...settings, activePersonaId })),
};

/**
 * The creator profiles of the assistant. One may be active: its id stands in the settings and here, and the
 * two agree after every call.
 */
export class PersonaService {
  private activeId: string | undefined;

  constructor(
    private readonly database: Database,
    private readonly hooks: ActivePersonaHooks = inSettings,
  ) {
    preparePersonaTable(database);
  }

  getActiveId(): string | undefined {
    return this.activeId;
  }

  /** Default personas first, then those changed last. */
  list(): PersonaSummary[] {
    const { rows } = this.database.execute<PersonaRow>(
      'SELECT * FROM personas ORDER BY is_default DESC, updated_at DESC, rowid',
    );
    return rows.map(inLanguageOfUser).map((row) => {
      const { personality } = parsePersonaModules(row.modules);
      return {
        id: row.id,
        name: row.name,
        description: row.description,
        tone: personality?.tone ?? 'professional',
        traits: personality?.traits ?? [],
        isDefault: row.is_default === 1,
        version: row.version,
        updatedAt: row.updated_at,
      };
    });
  }

  get(id: string): Persona | null {
    const { rows } = this.database.execute<PersonaRow>({
      sql: 'SELECT * FROM personas WHERE id = ?',
      args: [id],
    });
    const [row] = rows.map(inLanguageOfUser);
    if (!row) return null;
    const { personality, character, platformTemplates, systemPrompt, postPrompt } = parsePersonaModules(
      row.modules,
    );
    return {
      name: row.name,
      ...(row.description && { description: row.description }),
      personality: personality ?? { tone: 'professional', traits: [] },
      platformTemplates: platformTemplates ?? [],
      ...(character && { character }),
      ...(systemPrompt !== undefined && { systemPrompt }),
      ...(postPrompt !== undefined && { postPrompt }),
    };
  }

  /** What else the input holds, such as the id of a copied persona, is left out. */
  async create(input: PersonaInput): Promise<PersonaInput> {
    const persona = readPersonaInput(input, personaInputSchema.strip());
    const id = randomUUID();
    insertPersona(this.database, { ...persona, id, tags: [], isDefault: false }, Date.now());
    // Who writes his own rules means them to be followed. A choice that he has made stays.
    await this.replaceActive(undefined, id);
    return persona;
  }

  async update(id: string, patch: PersonaPatch): Promise<PersonaInput> {
    const current = this.require(id);
    const persona = readPersonaInput({
      ...current,
      ...patch,
      personality: { ...current.personality, ...patch.personality },
      character: patch.character ? { ...current.character, ...patch.character } : current.character,
      platformTemplates: patch.platformTemplates ?? current.platformTemplates,
      systemPrompt: patch.systemPrompt ?? current.systemPrompt,
      postPrompt: patch.postPrompt ?? current.postPrompt,
    });
    this.database.execute({
      sql: 'UPDATE personas SET name = ?, description = ?, modules = ?, updated_at = ? WHERE id = ?',
      args: [persona.name, persona.description ?? '', writeModules(persona), Date.now(), id],
    });
    await this.replaceActive(id, id);
    return persona;
  }

  /** Whether there was such a persona. */
  async delete(id: string): Promise<boolean> {
    const { rowsAffected } = this.database.execute({ sql: 'DELETE FROM personas WHERE id = ?', args: [id] });
    await this.replaceActive(id, undefined);
    return rowsAffected > 0;
  }

  /** An empty id leaves no persona active. */
  activate(id: string | undefined): Promise<void> {
    return withKeyedLock('active persona', () => this.choose(id));
  }

  /** The persona as JSON text, for `import`. */
  export(id: string): string {
    return JSON.stringify(this.require(id), null, 2);
  }

  import(text: string): Promise<PersonaInput> {
    return this.create(readPersonaInput(JSON.parse(text)));
  }

  /** Takes up the active persona of the last run. An id whose persona is gone leaves the settings too. */
  async syncActiveIdFromSettings(readStoredId: () => Promise<string | undefined>): Promise<void> {
    const id = (await readStoredId()) || undefined;
    const persona = id ? this.get(id) : null;
    if (id && !persona) await this.hooks.onPersistActiveId(undefined);
    this.activeId = persona ? id : undefined;
    if (persona) this.hooks.onActiveChange(persona);
  }

  /** Does nothing unless the persona is active, or without an id, unless none is. Waits for a choice that is being stored: until then `activeId` is the old one. */
  private replaceActive(id: string | undefined, next: string | undefined): Promise<void> {
    return withKeyedLock('active persona', async () => {
      if (id === this.activeId) await this.choose(next);
    });
  }

  private async choose(id: string | undefined): Promise<void> {
    const persona = id ? this.require(id) : undefined;
    const activeId = id || undefined;
    await this.hooks.onPersistActiveId(activeId);
    this.activeId = activeId;
    this.hooks.onActiveChange(persona);
  }

  private require(id: string): Persona {
    const persona = this.get(id);
    if (!persona) throw new Error(`Persona not found: ${id}`);
    return persona;
  }
}

/** Creates the table, and the built-in personas where it holds none. */
function preparePersonaTable(database: Database): void {
  database.script(`CREATE TABLE IF NOT EXISTS personas (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    avatar TEXT,
    description TEXT NOT NULL DEFAULT '',
    modules TEXT NOT NULL DEFAULT '{}',
    tags TEXT NOT NULL DEFAULT '[]',
    is_default INTEGER NOT NULL DEFAULT 0,
    version TEXT NOT NULL DEFAULT '1.0.0',
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  )`);
  database.transaction(() => {
    const { rows } = database.execute('SELECT 1 FROM personas LIMIT 1');
    const now = Date.now();
    if (rows.length === 0) for (const persona of DEFAULT_PERSONAS) insertPersona(database, persona, now);
  });
}

/** A built-in persona speaks the language of the studio until the user changes it. */
function inLanguageOfUser(row: PersonaRow): PersonaRow {
  const [chinese, english] = [DEFAULT_PERSONAS.find(({ id }) => id === row.id), ENGLISH_PERSONAS[row.id]];
  if (!chinese || !english || ![chinese, english].some((persona) => isRowOf(row, persona))) return row;
  const persona = mainLanguage() === 'en' ? english : chinese;
  return {
    ...row,
    name: persona.name,
    description: persona.description ?? '',
    modules: writeModules(persona),
  };
}

function isRowOf({ name, description, modules }: PersonaRow, persona: PersonaInput): boolean {
  return (
    name === persona.name && description === (persona.description ?? '') && modules === writeModules(persona)
  );
}

/** Refuses anything but a persona, in words that the window can show. */
function readPersonaInput(
  input: unknown,
  schema: Pick<typeof personaInputSchema, 'safeParse'> = personaInputSchema,
): PersonaInput {
  const { data, error } = schema.safeParse(input);
  if (error) throw new Error(prettifyError(error));
  return data;
}

function insertPersona(database: Database, persona: (typeof DEFAULT_PERSONAS)[number], now: number): void {
  database.execute({
    sql: `INSERT INTO personas (id, name, description, modules, tags, is_default, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    args: [
      persona.id,
      persona.name,
      persona.description ?? '',
      writeModules(persona),
      JSON.stringify(persona.tags),
      persona.isDefault,
      now,
      now,
    ],
  });
}

function writeModules(persona: PersonaInput): string {
  const { personality, character, platformTemplates, systemPrompt, postPrompt } = persona;
  return JSON.stringify({ personality, character, platformTemplates, systemPrompt, postPrompt });
}

function parsePersonaModules(text: unknown): PersonaModules {
  const modules = typeof text === 'string' && text.trim() ? JSON.parse(text) : {};
  return typeof modules === 'object' && modules !== null ? modules : {};
}
