export interface Replacement {
  oldString: string;
  newString: string;
  replaceAll?: boolean;
}

/** Nothing when the text does not hold what is to be replaced. */
export function replaceText(
  text: string,
  { oldString, newString, replaceAll }: Replacement,
): { text: string; replacements: number } | undefined {
  const pieces = oldString ? text.split(oldString) : [];
  if (pieces.length < 2) return undefined;
  if (replaceAll) return { text: pieces.join(newString), replacements: pieces.length - 1 };
  return { text: `${pieces[0]}${newString}${pieces.slice(1).join(oldString)}`, replacements: 1 };
}
