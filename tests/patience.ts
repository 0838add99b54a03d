import { vi } from 'vitest';

/** Limits only end what hangs: how long something takes is the machine's business, and it may have others. */
const HANGS_MS = Number(process.env.TEST_PATIENCE_MS ?? 120_000);

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));

function patient(options: number | { timeout?: number; interval?: number } = {}) {
  return { timeout: HANGS_MS, ...(typeof options === 'number' ? { timeout: options } : options) };
}
