import { readFile } from 'node:fs/promises';
import { type PageElement, readElements } from './pageElements';
import { findInWorkspace } from './resolveAddress';
import type { Workspace } from './Workspace';

/** The family names that `@font-face` rules in a style text declare. */
export function declaredFamilies(css: string): string[] {
  const rules = css.match(/@font-face\s*{[^}]*}/gi) ?? [];
  const names = rules.map((rule) => /font-family\s*:\s*["']?([^"';}]+)/i.exec(rule)?.[1]?.trim());
  return [...new Set(names.filter((name) => name !== undefined))];
}

export function isStylesheet({ tag, attributes }: PageElement): boolean {
  return tag === 'link' && /(^|\s)stylesheet(\s|$)/i.test(attributes.rel ?? '');
}

/** The texts of the workspace's own stylesheets that a page links. */
export async function readStylesheets(workspace: Workspace, page: string): Promise<string[]> {
  const files = readElements(page)
    .filter(isStylesheet)
    .map(({ attributes }) => findInWorkspace(workspace, attributes.href ?? ''));
  return Promise.all(files.filter((file) => file !== undefined).map((file) => readFile(file, 'utf8')));
}

/**
 * Declared families that nothing names. A workspace holds dozens of fonts of several megabytes;
 * only the others are loaded before the page's scripts run.
 */
export async function unnamedFamilies(workspace: Workspace, page: string): Promise<string[]> {
  const sheets = await readStylesheets(workspace, page);
  const families = sheets.flatMap(declaredFamilies);
  const rest = [page, ...sheets].join('\n').replace(/@font-face\s*{[^}]*}/gi, '');
  return families.filter((family) => !rest.includes(family));
}
