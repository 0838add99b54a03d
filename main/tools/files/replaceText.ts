export interface Replacement {
  oldString: string;
  newString: string;
  replaceAll?: boolean;
}

/** Nothing when the text does not hold what is to be replaced. The line ends of Windows stay: models write the others. */
export function replaceText(
  text: string,
  { replaceAll, ...wish }: Replacement,
): { text: string; replacements: number } | undefined {
  const isOfWindows = /\r\n/.test(text) && !/(?<!\r)\n/.test(text);
  const [oldString, newString] = [wish.oldString, wish.newString].map((words) =>
    isOfWindows ? words.replace(/\r?\n/g, '\r\n') : words,
  ) as [string, string];
  const pieces = oldString ? text.split(oldString) : [];
  if (pieces.length < 2) return undefined;
  if (replaceAll) return { text: pieces.join(newString), replacements: pieces.length - 1 };
  return { text: `${pieces[0]}${newString}${pieces.slice(1).join(oldString)}`, replacements: 1 };
}
