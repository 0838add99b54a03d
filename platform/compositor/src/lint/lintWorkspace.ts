import { readOwnText, type Workspace } from '../composition/Workspace';
import type { NamedFiles } from '../files/NamedFiles';
import { UsableFiles } from '../files/UsableFiles';
import { error, type Finding, toFinding } from './Finding';
import { fileRules } from './fileRules';
import { usesDeclaredFonts } from './fontRules';
import { lintedPage } from './LintedPage';
import { pageBasics, pageRules } from './pageRules';
import { scriptRules } from './scripts/scriptRules';
import { scriptsParse } from './scripts/scriptsParse';
import { hasSizeOfFilm } from './sizeRules';

/**
 * Judges the page of a workspace. A page alone in a folder is only asked whether it can be used at all:
 * older projects are taken over by that test. `fetching` fires when files of the web are no longer waited for.
 */
export async function lintWorkspace(
  workspace: Workspace,
  gsapFiles: ReadonlySet<string>,
  files: NamedFiles,
  fetching: AbortSignal,
): Promise<Finding[]> {
  const text = await readOwnText(workspace, 'index.html').catch(() => undefined);
  if (text === undefined) {
    return [
      toFinding('', error('page-missing', 0, 'Write the film into index.html: there is no such page.')),
    ];
  }
  const fontFaces = await readOwnText(workspace, 'fonts', 'font-face.css').catch(() => undefined);
  const usable = new UsableFiles(workspace, files, gsapFiles);
  const page = await lintedPage({ workspace, text, fontFaces, gsapFiles, files: usable, fetching });
  const rules = [
    ...pageBasics,
    scriptsParse,
    ...(workspace.isProject
      ? [...pageRules, ...fileRules, scriptRules, usesDeclaredFonts, hasSizeOfFilm]
      : []),
  ];
  const remarks = await Promise.all(rules.map((rule) => rule(page)));
  return remarks
    .flat()
    .map((remark) => toFinding(text, remark))
    .sort((a, b) => a.severity.localeCompare(b.severity) || a.line - b.line || a.column - b.column);
}
