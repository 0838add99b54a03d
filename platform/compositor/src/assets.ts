import { readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** What is shipped beside the entry script: page scripts, the player and the GSAP copy. */
export function assetsFolder(): string {
  return join(dirname(fileURLToPath(import.meta.url)), 'assets');
}

let gsap: ReadonlySet<string> | undefined;

export function gsapFiles(): ReadonlySet<string> {
  gsap ??= new Set(readdirSync(join(assetsFolder(), 'gsap')));
  return gsap;
}
