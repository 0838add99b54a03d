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

/** What the scripts of all platforms share, and what those of one. */
const SHARED = ['../common/page.js', 'page.js'];

/** A script with its parameters written in. What it shares with others comes right after them. */
export async function readPageScript(folder: string, name: string, params: object): Promise<string> {
  const script = await readFile(join(folder, name), 'utf8');
  const shared = await Promise.all(SHARED.map((file) => readTextIfThere(join(folder, file))));
  const helpers = [...new Set(shared)].filter(Boolean).join('\n');
  return injectScriptParams(
    script.replace(PARAMS, (declared) => `${declared}\n\n${helpers}`),
    params,
  );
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
