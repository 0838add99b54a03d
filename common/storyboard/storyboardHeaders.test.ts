/*
 * Checks that header spelling does not matter to the alias lookup, and what new shot ids look
 * like.
 */
import { expect, test } from 'vitest';
import { newStoryboardShotId, normalizeTableHeader, STORYBOARD_HEADER_ALIASES } from '.';

test('headers are found however they are written', () => {
  const fieldOf = (header: string) =>
    STORYBOARD_HEADER_ALIASES.find(([word]) => word === normalizeTableHeader(header))?.[1];
  expect([' Shot Type ', 'Framing & Camera', '镜头运动', '备注'].map(fieldOf)).toEqual([
    'shotType',
    'cameraMovement',
    'cameraMovement',
    undefined,
  ]);
});

test('new shots have ids of their own', () => {
  // Passing time and random number makes the id repeatable; this time has eight digits in base 36.
  expect(newStoryboardShotId(1_700_000_000_000, 0.123456)).toMatch(/^shot-[0-9a-z]{8}-[0-9a-z]{4}$/);
});
