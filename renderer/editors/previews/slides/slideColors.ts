import { find, numberOf } from './xml';

/** CSS colours by the names that a presentation's elements use: "tx1", "accent2". */
export type SlideColors = Record<string, string>;

export function readSlideColors(theme: Element | undefined, master: Element | undefined): SlideColors {
  const scheme = find(theme, 'themeElements', 'clrScheme');
  const colors: SlideColors = {};
  for (const entry of scheme?.children ?? []) {
    const value = entry.firstElementChild;
    colors[entry.localName] = hexOf(value?.getAttribute('lastClr') ?? value?.getAttribute('val')) ?? '#000';
  }
  for (const { name, value } of find(master, 'clrMap')?.attributes ?? []) {
    colors[name] = colors[value] ?? '#000';
  }
  return colors;
}

/** More than six figures could be an address, which the page would load. */
function hexOf(figures: string | null | undefined): string | undefined {
  return /^[\da-f]{3,8}$/i.test(figures ?? '') ? `#${figures}` : undefined;
}

/** The colour in a "solidFill" or the like; nothing when it holds none. */
export function readColor(holder: Element | undefined, colors: SlideColors): string | undefined {
  const element = holder?.firstElementChild;
  const value = element?.getAttribute('val') ?? '';
  const color =
    element?.localName === 'schemeClr'
      ? colors[value]
      : element?.localName === 'srgbClr'
        ? hexOf(value)
        : hexOf(element?.getAttribute('lastClr'));
  if (!element || !color) return undefined;
  const share = (name: string) => numberOf(find(element, name), 'val');
  const mixed = [
    [share('lumMod') ?? share('shade'), 'black'],
    [share('tint'), 'white'],
    [share('lumOff') && 100_000 - share('lumOff')!, 'white'],
    [share('alpha'), 'transparent'],
  ] as const;
  return mixed.reduce(
    (base, [kept, other]) =>
      kept === undefined ? base : `color-mix(in srgb, ${base} ${kept / 1000}%, ${other})`,
    color,
  );
}
