import type { FontSpec } from '../../../common/compositions';
import { styleUrls } from '../../../platform/compositor';

/** The file of a face in a workspace's `fonts`. Both styles of a weight share one. */
export function workspaceFontFileName({ fontId, weight }: FontSpec): string {
  return `${fontId}-${weight}.woff2`;
}

/** `source` is where the stylesheet finds the font: among the files of its workspace unless it says otherwise. */
export function fontFaceRule(
  familyName: string,
  spec: FontSpec,
  source = `./${workspaceFontFileName(spec)}`,
): string {
  return `@font-face {
  font-family: "${familyName}";
  font-style: ${spec.style ?? 'normal'};
  font-weight: ${spec.weight};
  font-display: block;
  src: url("${source}") format("woff2");
}`;
}

/**
 * The stylesheet with new rules. All else in it stays, since other captions need it; only faces whose file is gone
 * leave it.
 */
export function mergeFontFaces(css: string, rules: string[], hasFile: (name: string) => boolean): string {
  const declared = new Set(rules.map(faceOf));
  const isThere = (source: string) => source.startsWith('data:') || hasFile(source);
  const kept = css.replace(/@font-face\s*{[^}]*}\s*/gi, (rule) =>
    declared.has(faceOf(rule)) || !sourcesOf(rule).some(isThere) ? '' : rule,
  );
  return `${[kept.trim(), ...rules].filter(Boolean).join('\n\n')}\n`;
}

/** The files that a rule names, relative to the stylesheet. */
function sourcesOf(rule: string): string[] {
  return styleUrls(rule).map(({ address }) => {
    const name = address.replace(/[?#].*$/, '');
    try {
      return decodeURIComponent(name);
    } catch {
      return name;
    }
  });
}

/** What makes two rules mean the same face. */
function faceOf(rule: string): string {
  const read = (name: string) => new RegExp(`${name}\\s*:\\s*["']?([^"';}]+)`, 'i').exec(rule)?.[1]?.trim();
  return [read('font-family'), read('font-style') ?? 'normal', read('font-weight') ?? '400'].join('|');
}
