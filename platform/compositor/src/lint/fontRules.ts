import { declaredFamilies } from '../composition/fonts';
import { type Remark, warning } from './Finding';
import { blankOut, type LintedPage, ownStyles } from './LintedPage';

const GENERIC =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[a-z-]+|math|emoji|inherit|initial|unset|revert|revert-layer)$/i;

/** Fonts of one machine are missing on the next, so a film may only use those that its workspace declares. */
export function usesDeclaredFonts(page: LintedPage): Remark[] {
  const { fontFaces } = page;
  if (fontFaces === undefined) return [];
  const styles = ownStyles(page);
  const declared = [fontFaces, ...styles.map(({ css }) => css)].flatMap(declaredFamilies);
  const known = new Set(declared.map((name) => name.toLowerCase()));
  const reported = new Set<string>();
  return styles.flatMap(({ css, start }) =>
    namedFamilies(css).flatMap(({ name, index }) => {
      const key = name.toLowerCase();
      if (GENERIC.test(name) || known.has(key) || reported.has(key)) return [];
      reported.add(key);
      const message = `fonts/font-face.css does not declare the font "${name}": choose one of the font catalog.`;
      return [warning('font-undeclared', start + index, message)];
    }),
  );
}

function namedFamilies(css: string): { name: string; index: number }[] {
  // Comments and rules that declare fonts name them too.
  const rest = blankOut(css, /\/\*[\s\S]*?\*\/|@font-face\s*{[^}]*}/gi)
    // What stands inside "clamp(1px, 2vw, 3px)" is one word.
    .replace(/\([^()]*(?:\([^()]*\)[^()]*)*\)/g, (inside) => inside.replace(/[\s,;]/g, '_'));
  const declarations = rest.matchAll(
    /(?<![\w-])font(?:-family\s*:|\s*:[^;}]*?\d(?:px|r?em|%|v[wh]|pt)\S*\s)([^;}]+)/gi,
  );
  return [...declarations].flatMap(({ 1: list = '', index }) =>
    list
      .replace(/!important/i, '')
      .split(',')
      .map((name) => name.trim().replace(/^["']|["']$/g, ''))
      .filter((name) => name && !name.includes('('))
      .map((name) => ({ name, index })),
  );
}
