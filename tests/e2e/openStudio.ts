import { afterAll, beforeAll } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { startStudio } from './startStudio';

export let doubles: Doubles;
export let studio: TestProgram;
export let main: TestWindow;

/** Opens one studio for all tests of the calling file; `prepare` is done before it starts. */
export function openStudio(prepare?: (doubles: Doubles) => Promise<void>): void {
  beforeAll(async () => {
    doubles = await startDoubles();
    await prepare?.(doubles);
    studio = await startStudio(doubles);
    main = await studio.window();
  });
  afterAll(async () => {
    await studio.quit();
    await doubles.stop();
  });
}
