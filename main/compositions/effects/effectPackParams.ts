import type { EffectPack } from '../../../common/compositions';
import type { CaptionGroup } from './captionGroups';

/** What the caller wants to be different. */
export interface EffectPackOverrides {
  text?: string;
  color?: string;
  sizePx?: number;
}

/** The values of one application. */
export interface EffectPackParams {
  text: string;
  color: string;
  sizePx: number;
  /** By the names under which the pack's HTML asks for them, as HTML. */
  vars: Record<string, string | number>;
}

/** What a pack may ask for about the caption itself. */
const RESERVED = ['text', 'color', 'size_px', 'caption_id', 'start', 'pack_slug'];

export function resolveEffectPackParams(
  { paramSchema, slug }: Pick<EffectPack, 'paramSchema' | 'slug'>,
  overrides: EffectPackOverrides,
  { captionId, dataStart, words }: CaptionGroup,
): EffectPackParams {
  const textDefault = (name: string) => {
    const spec = Object.hasOwn(paramSchema, name) ? paramSchema[name] : undefined;
    return spec?.type === 'number' ? undefined : spec?.default;
  };
  const size = paramSchema.size_px;
  const color = overrides.color ?? textDefault('color') ?? '#FFFFFF';
  const sizePx = overrides.sizePx ?? (size?.type === 'number' ? size.default : undefined) ?? 72;
  const ownDefault = overrides.text === undefined ? textDefault('text') : undefined;
  const text = ownDefault ?? overrides.text ?? words;
  const others = Object.entries(paramSchema).map(([name, spec]) => [
    name,
    spec.default ?? (spec.type === 'number' ? 0 : ''),
  ]);
  return {
    text,
    color,
    sizePx,
    vars: {
      ...Object.fromEntries(others),
      // The pack's own text may hold markup; words of others are words.
      text: ownDefault ?? escapeHtml(text),
      color: escapeHtml(color),
      size_px: sizePx,
      caption_id: escapeHtml(captionId),
      start: dataStart,
      pack_slug: slug,
    },
  };
}

/** Fills `{{name}}`. What nobody knows stays as it is. */
export function fillEffectPackTemplate(template: string, vars: Record<string, string | number>): string {
  return template.replace(/\{\{\s*(\w+)\s*\}\}/g, (placeholder, name) => {
    if (Object.hasOwn(vars, name)) return String(vars[name]);
    return RESERVED.includes(name) ? '' : placeholder;
  });
}

/** The same for the pack's code, which knows the caption's values alone. They fit into quotes of any kind. */
export function fillEffectPackCode(
  code: string,
  { text, color, sizePx, vars }: EffectPackParams,
  { captionId }: Pick<CaptionGroup, 'captionId'>,
): string {
  return fillEffectPackTemplate(code, {
    text: escapeScript(text),
    color: escapeScript(color),
    size_px: sizePx,
    caption_id: escapeScript(captionId),
    start: vars.start!,
    pack_slug: vars.pack_slug!,
  });
}

export function escapeHtml(text: string): string {
  const names: Record<string, string> = {
    '&': '&amp;',
    '<': '&lt;',
    '>': '&gt;',
    '"': '&quot;',
    "'": '&#39;',
  };
  return text.replace(/[&<>"']/g, (sign) => names[sign]!);
}

function escapeScript(text: string): string {
  // "<" could end the script element, and "$" opens an expression in a template text.
  return text.replace(/[\\"'`$<\n\r\u2028\u2029]/g, (sign) => {
    return `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`;
  });
}
