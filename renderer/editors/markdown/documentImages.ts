import { projectFilePageUrl, toOwnName, toProjectAssetUrl } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { localPathOf } from '../../../common/paths';
import { t } from '../../language';
import { useProjectStore } from '../../stores';
import { mediaPageUrl, useToastStore } from '../../widgets';
import { resolveRelative } from '../previews/resolveRelative';

/** Where the page finds a picture of a document: a stored address, a web address or a file of the project. */
export function documentImageUrl(address: string, folder = ''): string {
  const { activeProject } = useProjectStore.getState();
  const local = address !== '' && activeProject && localImageUrl(address, activeProject.id, folder);
  return local || mediaPageUrl(address);
}

/** The same for a picture that lies on this machine; nothing for any other. */
export function localImageUrl(address: string, projectId: string, folder = ''): string | undefined {
  if (/^(asset|projectfile):\/\/|^\/~/i.test(address)) return mediaPageUrl(address);
  const path = localPathOf(address);
  if (!path) return undefined;
  const isAbsolute = /^([a-z]:)?[/\\]/i.test(path);
  return projectFilePageUrl(projectId, isAbsolute ? path : resolveRelative(folder, path));
}

/** Puts a picture the user dropped or pasted among the project's assets. Answers its address there, or "". */
export async function uploadDocumentImage(file: File): Promise<string> {
  const { activeProject, uploadProjectAsset } = useProjectStore.getState();
  if (!activeProject) return '';
  // Every pasted picture is called image.png, and an asset replaces another of its name.
  const [, name = 'image', extension = 'png'] = /^(.*)\.([^.]+)$/.exec(file.name) ?? [];
  const fileName = toOwnName(`${name}-${Date.now().toString(36)}.${extension}`);
  try {
    const asset = await uploadProjectAsset(activeProject.id, file, fileName);
    return toProjectAssetUrl(activeProject.id, asset);
  } catch (error) {
    useToastStore.getState().addToast({ message: messageOf(error, t('assets.uploadFailed')) });
    return '';
  }
}
