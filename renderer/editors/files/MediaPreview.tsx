import { projectFilePageUrl } from '../../../common/assets';
import { pathInProject } from '../../../common/project';
import { type OpenedFile, useProjectStore } from '../../stores';
import { MediaView } from '../previews/MediaView';

/** A picture, film or sound of the open project. */
export function MediaPreview({ file }: { file: OpenedFile }) {
  const projectId = useProjectStore((state) => state.activeProject?.id);
  if (!projectId) return null;
  const url = projectFilePageUrl(projectId, file.absPath ?? pathOfOpened(file));
  return <MediaView kind={file.kind as 'image' | 'video' | 'audio'} url={url} name={file.name} />;
}

/** An opened file's path counts from its episode. */
export function pathOfOpened({ path, episodeId }: OpenedFile): string {
  const isAbsolute = /^([a-z]:)?[\\/]/i.test(path);
  return isAbsolute ? path : pathInProject({ path, episodeId });
}
