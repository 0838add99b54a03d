import { type ProjectAsset, toProjectRelativePath } from '../../../common/assets';
import { baseNameOf, toSlashes } from '../../../common/paths';

/** Where the subtitles of a sound or film go: among the documents of the project or episode that holds it. */
export function subtitlePlace(projectId: string, { path }: Pick<ProjectAsset, 'path'>) {
  const inProject = toProjectRelativePath(projectId, path);
  const [episode = ''] = /^episodes\/[^/]+\//.exec(inProject) ?? [];
  const name = baseNameOf(path).replace(/\.[^.]*$/, '');
  const relativePath = `${episode}assets/documents/${name}.srt`;
  const project = toSlashes(path).slice(0, -inProject.length);
  return { fileName: `${name}.srt`, relativePath, path: project + relativePath };
}
