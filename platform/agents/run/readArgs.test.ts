/*
 * Checks how `readArgs` unpacks JSON that a model wrote as text: it follows the schema, leaves
 * alone what may be a text, and quotes the place where parsing breaks.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { toolInputSchema } from '../tool';
import { readArgs } from './readArgs';

const shots = z.array(z.object({ id: z.string(), data: z.record(z.string(), z.unknown()).optional() }));
const inputSchema = z.object({
  text: z.string().optional(),
  shots: shots.optional(),
  either: z.union([z.string(), z.array(z.string())]).optional(),
  none: z.array(z.string()).nullable().optional(),
});

/**
 * Packed twice: the list is a text, and `data` within it is another, so the unpacking has to go
 * down through the schema.
 */
const list = '[{"id":"S01","data":"{\\"seconds\\":2}"}]';

test.each<[name: string, written: unknown, read: object]>([
  ['an object within a text', JSON.stringify({ text: 'a' }), { text: 'a' }],
  [
    'a list within a text, and an object in that',
    { shots: list },
    { shots: [{ id: 'S01', data: { seconds: 2 } }] },
  ],
  ['a list that may be missing', { none: '["a"]' }, { none: ['a'] }],
  ['a text that looks like a list', { text: list, either: '["a"]' }, { text: list, either: '["a"]' }],
  ['a list that is none', { shots: '[S01' }, { shots: '[S01' }],
  ['a field that nobody knows', { more: '[1]' }, { more: '[1]' }],
])('%s', (_, written, read) => {
  // Stringifying again turns the first case, already JSON text, into a text within JSON.
  expect(readArgs(JSON.stringify(written), toolInputSchema({ inputSchema }))).toEqual(read);
});

test.each([
  ['{"text":"she said "yes" to him"}', /said "⟦here⟧yes" to/],
  ['{"text":"a",}', /"a",⟦here⟧}/],
  ['{"text":"a"', /at the end, behind {"text":"a"/],
  ['[1]', /must be a JSON object/],
])('arguments that cannot be read are quoted where they break: %s', (written, told) => {
  // No schema is needed, since these fail before any member is looked at.
  expect(() => readArgs(written)).toThrow(told);
});
