import type { FontSpec } from '../../../common/compositions';

/** The file of a face in a workspace's `fonts`. Both styles of a weight share one. */
export function workspaceFontFileName({ fontId, weight }: FontSpec): string {
  return `${fontId}-${weight}.woff2`;
}

export function fontFaceRule(familyName: string, spec: FontSpec): string {
  return `@font-face {
  font-family: "${familyName}";
  font-style: ${spec.style ?? 'normal'};
  font-weight: ${spec.weight};
  font-display: block;
  src: url("./${workspaceFontFileName(spec)}") format("woff2");
}`;
}

/** The stylesheet with new rules: earlier ones stay as long as their file is there, since other captions need them. */
export function mergeFontFaces(css: string, rules: string[], hasFile: (name: string) => boolean): string {
  const declared = new Set(rules.map(faceOf));
  const kept = (css.match(/@font-face\s*{[^}]*}/gi) ?? []).filter((rule) => {
    const [, file] = /url\(\s*["']?(?:\.\/)?([^"')]+)/i.exec(rule) ?? [];
    return file && hasFile(file) && !declared.has(faceOf(rule));
  });
  return `${[...kept, ...rules].join('\n\n')}\n`;
}

/** What makes two rules mean the same face. */
function faceOf(rule: string): string {
  const read = (name: string) => new RegExp(`${name}\\s*:\\s*["']?([^"';}]+)`, 'i').exec(rule)?.[1]?.trim();
  return [read('font-family'), read('font-style') ?? 'normal', read('font-weight') ?? '400'].join('|');
}
