import type { PageCode } from './readCode';

/** The family names that `@font-face` rules in a style text declare. */
export function declaredFamilies(css: string): string[] {
  const rules = css.match(/@font-face\s*{[^}]*}/gi) ?? [];
  const names = rules.map((rule) => /font-family\s*:\s*["']?([^"';}]+)/i.exec(rule)?.[1]?.trim());
  return [...new Set(names.filter((name) => name !== undefined))];
}

/**
 * Declared families that nothing names. A workspace holds dozens of fonts of several megabytes;
 * only the others are loaded before the page's scripts run.
 */
export function unnamedFamilies(page: string, { styles, scripts }: PageCode): string[] {
  const rest = [page, ...styles, ...scripts]
    .join('\n')
    .replace(/@font-face\s*{[^}]*}/gi, '')
    .toLowerCase();
  return styles.flatMap(declaredFamilies).filter((family) => !rest.includes(family.toLowerCase()));
}
