import enAreas from '../../locales/en';
import zhAreas from '../../locales/zh';
import type { UiLanguage } from './languages';

/** A tree of named objects whose leaves are texts. */
export interface TextTable {
  readonly [name: string]: string | TextTable;
}

export const EN_UI_STRINGS = joinAreas(enAreas);
export const ZH_UI_STRINGS = joinAreas(zhAreas);

export const UI_STRINGS: Readonly<Record<UiLanguage, TextTable>> = { zh: ZH_UI_STRINGS, en: EN_UI_STRINGS };

/** Every text of a table under its dotted key. */
export function listTexts(table: TextTable, prefix = ''): [key: string, text: string][] {
  return Object.entries(table).flatMap(([name, entry]): [string, string][] =>
    typeof entry === 'string' ? [[prefix + name, entry]] : listTexts(entry, `${prefix + name}.`),
  );
}

function joinAreas(areas: readonly TextTable[]): TextTable {
  const table = areas.reduce(merge, {});
  const settings = table.settings as TextTable;
  return {
    ...flatNames(
      table,
      /^(topBar\.(inspiration|selectProject)$|inspiration\.(?!adFilter\.)|scheduledTasks\.|persona\.)/,
    ),
    ...table,
    settings: { ...flatNames(settings, /^ossStatus\./), ...settings },
  };
}

/** Some texts can also be read from the table by their whole key, as one name that holds the dots. */
function flatNames(table: TextTable, keys: RegExp): TextTable {
  return Object.fromEntries(listTexts(table).filter(([key]) => keys.test(key)));
}

/** Two areas may fill one namespace, as the settings and their memory page do. */
function merge(table: TextTable, area: TextTable): TextTable {
  const merged: Record<string, string | TextTable> = { ...table };
  for (const [name, entry] of Object.entries(area)) {
    const known = merged[name];
    merged[name] = typeof known === 'object' && typeof entry === 'object' ? merge(known, entry) : entry;
  }
  return merged;
}
