import { expect, test, vi } from 'vitest';
import type { PersonaPatch } from '../../common/personas';
import { openDatabase } from '../../platform/database';
import { PersonaService } from '.';

function start() {
  const database = openDatabase(':memory:');
  const active = { changed: vi.fn(), store: vi.fn(async () => undefined) };
  return { database, active, personas: new PersonaService(database, active) };
}

test('a new table holds the built-in personas; they come back only when it is empty', () => {
  const { database, personas } = start();
  expect(personas.list().map(({ id }) => id)).toEqual(['default-tessaloom', 'sharp-editor', 'patient-guide']);
  database.execute("DELETE FROM personas WHERE id = 'default-tessaloom'");
  expect(new PersonaService(database).list()).toHaveLength(2);
  database.execute('DELETE FROM personas');
  expect(new PersonaService(database).list()).toHaveLength(3);
});

test('a change joins what is there, and a field without a value is cleared', async () => {
  const { personas } = start();
  const before = personas.get('default-tessaloom')!;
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
  await personas.update('default-tessaloom', { platformTemplates: [], systemPrompt: undefined });
  const cleared = personas.get('default-tessaloom')!;
  expect([cleared.platformTemplates, 'systemPrompt' in cleared]).toEqual([[], false]);
  await expect(personas.update('default-tessaloom', { tags: ['x'] } as PersonaPatch)).rejects.toThrow('tags');
  expect(personas.get('default-tessaloom')).toEqual(cleared);
});

test('an exported persona comes back as a new one', () => {
  const { personas } = start();
  personas.import(personas.export('sharp-editor'));
  const [copy, original] = personas.list().filter(({ name }) => name === '毒舌剪辑师');
  expect(copy!.id).not.toBe(original!.id);
  expect(personas.get(copy!.id)).toEqual(personas.get(original!.id));
  expect(() => personas.import('{"name":"","personality":{"tone":"loud","traits":[]}}')).toThrow();
});

test('the active persona and the stored id agree, through changes, deletion and a restart', async () => {
  const { database, active, personas } = start();
  await expect(personas.activate('nobody')).rejects.toThrow('Persona not found: nobody');
  expect(active.store).not.toHaveBeenCalled();

  await personas.activate('sharp-editor');
  await personas.update('sharp-editor', { name: 'New name' });
  expect(active.changed).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'New name' }));

  const restarted = new PersonaService(database, active);
  await restarted.syncActiveIdFromSettings(async () => 'sharp-editor');
  expect(restarted.getActiveId()).toBe('sharp-editor');
  expect(await restarted.delete('sharp-editor')).toBe(true);
  expect(await restarted.delete('sharp-editor')).toBe(false);
  expect(active.store).toHaveBeenLastCalledWith(undefined);
  expect(restarted.getActiveId()).toBeUndefined();

  active.store.mockClear();
  await restarted.syncActiveIdFromSettings(async () => 'sharp-editor');
  expect(active.store).toHaveBeenCalledWith(undefined);
});

test('a change or deletion while another persona is being activated does not undo the choice', async () => {
  const { active, personas } = start();
  await personas.activate('sharp-editor');
  const choice = personas.activate('patient-guide');
  await Promise.all([choice, personas.update('sharp-editor', { name: 'New name' })]);
  expect([personas.getActiveId(), active.store.mock.lastCall]).toEqual(['patient-guide', ['patient-guide']]);

  await Promise.allSettled([personas.activate('sharp-editor'), personas.delete('sharp-editor')]);
  expect(personas.getActiveId()).toBe('patient-guide');
});
