const SEPARATOR = ' | ';

/** What the picture of a film shows, and how it moves. */
export type FilmPromptParts = readonly [scene: string, motion: string];

/** As the node keeps them: a lone motion stays one. */
export function joinFilmPrompt(parts: FilmPromptParts): string {
  const [scene, motion] = parts.map((part) => part.trim());
  return motion ? `${scene}${SEPARATOR}${motion}`.trimStart() : scene!;
}

export function splitFilmPrompt(prompt: string): FilmPromptParts {
  if (prompt.startsWith(SEPARATOR.trimStart())) return ['', prompt.slice(SEPARATOR.trimStart().length)];
  const at = prompt.indexOf(SEPARATOR);
  return at < 0 ? [prompt, ''] : [prompt.slice(0, at), prompt.slice(at + SEPARATOR.length)];
}

/** As it is ordered and read: the sign stands only between two parts. */
export function filmPromptText(prompt: string): string {
  const [scene, motion] = splitFilmPrompt(prompt);
  return scene ? prompt : motion;
}
