import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Workspace } from '../composition/Workspace';
import { error, type Finding, toFinding } from './Finding';
import { usesDeclaredFonts } from './fontRules';
import { lintedPage } from './LintedPage';
import { pageBasics, pageRules } from './pageRules';
import { scriptRules, scriptsParse } from './scriptRules';

/**
 * Judges the page of a workspace. A page alone in a folder is only asked whether it can be used at all:
 * older projects are taken over by that test.
 */
export async function lintWorkspace(
  workspace: Workspace,
  gsapFiles: ReadonlySet<string>,
): Promise<Finding[]> {
  const text = await readFile(workspace.page, 'utf8').catch(() => undefined);
  if (text === undefined) {
    return [
      toFinding('', error('page-missing', 0, 'Write the film into index.html: there is no such page.')),
    ];
  }
  const fontFaces = await readFile(join(workspace.root, 'fonts', 'font-face.css'), 'utf8').catch(
    () => undefined,
  );
  const page = await lintedPage({ workspace, text, fontFaces, gsapFiles });
  const rules = [
    ...pageBasics,
    scriptsParse,
    ...(workspace.isProject ? [...pageRules, scriptRules, usesDeclaredFonts] : []),
  ];
  return rules
    .flatMap((rule) => rule(page))
    .map((remark) => toFinding(text, remark))
    .sort((a, b) => a.severity.localeCompare(b.severity) || a.line - b.line || a.column - b.column);
}
