/**
 * Tells an agent which episode it works on. The project's record names the one that the user looks at by now, and reading
 * tools start at the project's root, where the episode's files would be looked for in vain.
 */
export function describeEpisode(episodeId: string): string {
  return [
    `episodeId: ${episodeId}`,
    `The files of this episode (script.md, canvas.json, index.html and the others) lie in episodes/${episodeId}/.`,
    'This holds for the whole task, whatever activeEpisodeId in project.json says: that is the episode the user looks at.',
  ].join('\n');
}
