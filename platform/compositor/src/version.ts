import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { assetsFolder } from './assets';

/** The package description lies one folder above the entry script's. */
export function readVersion(): string | undefined {
  try {
    return JSON.parse(readFileSync(join(assetsFolder(), '../../package.json'), 'utf8')).version;
  } catch {
    return undefined;
  }
}
