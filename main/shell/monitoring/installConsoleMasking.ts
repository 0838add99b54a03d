import { formatWithOptions } from 'node:util';
import { maskSecrets } from '../../../platform/secrets';

const METHODS = ['debug', 'error', 'info', 'log', 'warn'] as const;

/** From now on no line that this process logs shows a key or token in full. Returns the way to undo it. */
export function installConsoleMasking(): () => void {
  const plain = Object.fromEntries(METHODS.map((method) => [method, console[method]]));
  for (const method of METHODS) {
    const write = console[method];
    console[method] = (...parts: unknown[]) =>
      write(maskSecrets(formatWithOptions({ colors: false, depth: 6 }, ...parts)));
  }
  return () => void Object.assign(console, plain);
}
