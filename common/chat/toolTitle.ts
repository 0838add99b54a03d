import type { Translate } from '../text';

/** What the user knows a tool by. One of an outside server goes by its id: "open_page" reads "Open Page". */
export function toolTitle(name: string, translate: Translate): string {
  const defaultValue = name.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());
  return translate(`chat.toolNames.${name}`, { defaultValue });
}
