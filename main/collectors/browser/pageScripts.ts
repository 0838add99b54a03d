import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readTextIfThere } from '../../../platform/files';
import { getSkillDirectories } from '../../skills';

// The scripts that read the platforms' pages lie with the skill that tells agents how to use the browser.

const SKILL_NAMES = ['browser-control-skill', 'browser-control', 'browser_control_skill'];
const PARAMS = /const PARAMS = \{[\s\S]*?\};/;

/** The folder of a platform's page scripts. */
export function resolveBrowserControlScriptDir(
  platformFolder: string,
  { builtin }: { builtin: string } = getSkillDirectories(),
): string {
  const folders = SKILL_NAMES.map((name) => join(builtin, name, 'scripts', platformFolder));
  return folders.find((folder) => existsSync(folder)) ?? folders[0]!;
}

/** A script with its parameters written in, and with what the scripts of its platform share. */
export async function readPageScript(folder: string, name: string, params: object): Promise<string> {
  const text = injectScriptParams(await readFile(join(folder, name), 'utf8'), params);
  const shared = await readTextIfThere(join(folder, 'shared.js'));
  if (!shared) return text;
  // The first line names the script.
  const [title, ...rest] = text.split('\n');
  return [title, shared, ...rest].join('\n');
}

export function injectScriptParams(script: string, params: object): string {
  if (!PARAMS.test(script)) {
    if (Object.keys(params).length === 0) return script;
    throw new Error('Failed to inject PARAMS into script');
  }
  const json = JSON.stringify(params, null, 2).replaceAll('\n', '\n  ');
  // By a function: in a text, "$&" would be more than two signs.
  return script.replace(PARAMS, () => `const PARAMS = ${json};`);
}
