/*
 * Exercises the persona service over in-memory databases: the built-in personas, updates, export
 * and import, and above all the rule that the active persona, the stored id and what agents are
 * told agree. Most tests pass in two mocks, one that hears of the active persona and one that is
 * given the id to store. A restart is played by building a second service over the same database.
 */
import { expect, test, vi } from 'vitest';
import type { PersonaInput, PersonaPatch } from '../../common/personas';
import { openDatabase } from '../../platform/database';
import { useFreshHome } from '../../tests/projects';
import { setMainLanguage } from '../requests';
import { describePersona, PersonaService } from '.';

function start() {
  const database = openDatabase(':memory:');
  const active = { onActiveChange: vi.fn(), onPersistActiveId: vi.fn(async () => undefined) };
  return { database, active, personas: new PersonaService(database, active) };
}

test('a new table holds the built-in personas; they come back only when it is empty', () => {
  const { database, personas } = start();
  expect(personas.list().map(({ id }) => id)).toEqual(['default-tessaloom', 'sharp-editor', 'patient-guide']);
  // Deleted with plain SQL, then seen by a new service. With two personas left nothing is added,
  // so a deletion outlasts a restart; with none left all three return.
  database.execute("DELETE FROM personas WHERE id = 'default-tessaloom'");
  expect(new PersonaService(database).list()).toHaveLength(2);
  database.execute('DELETE FROM personas');
  expect(new PersonaService(database).list()).toHaveLength(3);
});

test('a change joins what is there; without a value a text is cleared, templates and prompts stay', async () => {
  const { personas } = start();
  const before = personas.get('default-tessaloom')!;
  // The nested objects are joined field by field: the tone changes while the traits and the other
  // fields beside it stay.
  await personas.update('default-tessaloom', {
    personality: { tone: 'warm' },
    character: { background: '…' },
    systemPrompt: 'p',
  });
  expect(personas.get('default-tessaloom')).toEqual({
    ...before,
    personality: { ...before.personality, tone: 'warm' },
    character: { ...before.character, background: '…' },
    systemPrompt: 'p',
  });
  // A key that is present but undefined is a request to clear, which description and greeting
  // obey. The system prompt keeps its 'p' all the same, whereas an empty list does replace the
  // templates.
  const emptied = { description: undefined, personality: { greeting: undefined }, systemPrompt: undefined };
  await personas.update('default-tessaloom', { ...emptied, platformTemplates: [] });
  const cleared = personas.get('default-tessaloom')!;
  expect(cleared).toMatchObject({ platformTemplates: [], systemPrompt: 'p' });
  expect([cleared.description, cleared.personality.greeting]).toEqual([undefined, undefined]);
  // An unknown key fails the whole update and is named in the error; the comparison below shows
  // that nothing was changed. The cast is needed because the type does not allow the key.
  await expect(personas.update('default-tessaloom', { tags: ['x'] } as PersonaPatch)).rejects.toThrow('tags');
  expect(personas.get('default-tessaloom')).toEqual(cleared);
});

test('a built-in persona speaks the language of the studio until the user changes it', async () => {
  const { personas } = start();
  const namesIn = (language: string) => {
    setMainLanguage(language);
    return personas.list().map(({ name }) => name);
  };
  const chinese = namesIn('zh');
  expect(namesIn('en')).toEqual(['Tessaloom assistant', 'Sharp-tongued editor', 'Guide for beginners']);
  // The patch holds only a description, yet the whole persona is stored in the language of that
  // moment: its name and traits stay English after the switch back to Chinese, while the two
  // untouched ones follow.
  await personas.update('sharp-editor', { description: 'Mine' });
  expect(personas.get('sharp-editor')?.personality.traits).toContain('sharp-tongued');
  expect(namesIn('zh').sort()).toEqual([chinese[0], 'Sharp-tongued editor', chinese[2]].sort());
});

test('an exported persona comes back as a new one', () => {
  const { personas } = start();
  personas.import(personas.export('sharp-editor'));
  // Which of the two comes first does not matter, as both checks below read the same either way.
  const [copy, original] = personas.list().filter(({ name }) => name === '毒舌剪辑师');
  expect(copy!.id).not.toBe(original!.id);
  // These can be equal only because get() leaves out the id, which has just been shown to differ.
  expect(personas.get(copy!.id)).toEqual(personas.get(original!.id));
  expect(() => personas.import('{"name":"","personality":{"tone":"loud","traits":[]}}')).toThrow();
});

test('the active persona and the stored id agree, through changes, deletion and a restart', async () => {
  const { database, active, personas } = start();
  // The id is checked before it is stored, so a failed activation leaves the settings untouched.
  await expect(personas.activate('nobody')).rejects.toThrow('Persona not found: nobody');
  expect(active.onPersistActiveId).not.toHaveBeenCalled();

  await personas.activate('sharp-editor');
  // Changing the active persona has to announce it again, or listeners would go on with the old
  // name.
  await personas.update('sharp-editor', { name: 'New name' });
  expect(active.onActiveChange).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'New name' }));

  const restarted = new PersonaService(database, active);
  await restarted.syncActiveIdFromSettings(async () => 'sharp-editor');
  expect(restarted.getActiveId()).toBe('sharp-editor');
  expect(await restarted.delete('sharp-editor')).toBe(true);
  expect(await restarted.delete('sharp-editor')).toBe(false);
  expect(active.onPersistActiveId).toHaveBeenLastCalledWith(undefined);
  expect(restarted.getActiveId()).toBeUndefined();

  // Forgets the earlier calls, so that the one expected below can only come from the sync. The
  // settings still name a persona that is gone, and the stale id must be cleared there too.
  active.onPersistActiveId.mockClear();
  await restarted.syncActiveIdFromSettings(async () => 'sharp-editor');
  expect(active.onPersistActiveId).toHaveBeenCalledWith(undefined);
});

test('a new persona is followed at once, unless the user has chosen another one', async () => {
  const { active, personas } = start();
  const persona = { ...personas.get('sharp-editor')!, name: 'Mine' } as PersonaInput;
  await personas.create(persona);
  expect(active.onActiveChange).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'Mine' }));
  const mine = personas.getActiveId();
  // The first creation became active because nothing was; now a persona is active, and a further
  // creation must not replace it.
  await personas.create({ ...persona, name: 'Another' });
  expect(personas.getActiveId()).toBe(mine);
});

test('a change or deletion while another persona is being activated does not undo the choice', async () => {
  const { active, personas } = start();
  await personas.activate('sharp-editor');
  // Deliberately not awaited: the update below begins while sharp-editor is giving way to
  // patient-guide. If it took its persona for the active one and stored that id last, the user's
  // choice would be lost.
  const choice = personas.activate('patient-guide');
  await Promise.all([choice, personas.update('sharp-editor', { name: 'New name' })]);
  expect([personas.getActiveId(), active.onPersistActiveId.mock.lastCall]).toEqual([
    'patient-guide',
    ['patient-guide'],
  ]);

  // The activation may fail because its persona is deleted meanwhile, so rejections are let
  // through. What counts is that patient-guide, active before, is still active at the end.
  await Promise.allSettled([personas.activate('sharp-editor'), personas.delete('sharp-editor')]);
  expect(personas.getActiveId()).toBe('patient-guide');
});

test('agents hear of the active persona, and of its changes', async () => {
  useFreshHome();
  const personas = new PersonaService(openDatabase(':memory:'));
  expect(describePersona()).toBeUndefined();
  await personas.activate('sharp-editor');
  await personas.update('sharp-editor', { character: { constraints: 'No music' }, postPrompt: 'Be brief.' });
  // With the s flag the dots run across lines, and without the m flag the $ means the very end, so
  // the post prompt has to come last.
  expect(describePersona()).toMatch(/Persona: 毒舌剪辑师\n.*- Tone: sharp\n.*: No music\nBe brief\.$/s);
  await personas.delete('sharp-editor');
  expect(describePersona()).toBeUndefined();
});
