import type { ProjectRecord } from '../../../common/project';
import { t } from '../../language';
import { useProjectStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { buildCreateProjectRequest } from './buildCreateProjectRequest';
import { explainUnusable } from './explainUnusable';
import { listUploads } from './listUploads';
import type { ProjectDraft } from './ProjectDraft';

/** Makes the project with its media and opens it. Throws only while there is no project yet. */
export async function submitCreateProject(draft: ProjectDraft): Promise<ProjectRecord> {
  const project = await useProjectStore.getState().createProject(buildCreateProjectRequest(draft));
  await uploadMedia(project.id, draft);
  await openNewProject(project);
  return project;
}

/** Opening also follows the project's files on disk and reads its look. The project is there, whether that succeeds or not. */
export async function openNewProject(project: ProjectRecord): Promise<void> {
  const { openProject, setActiveProject } = useProjectStore.getState();
  await openProject(project.id).catch((error) => {
    console.error('[CreateProjectWizard] New project not opened:', error);
    setActiveProject(project);
  });
}

async function uploadMedia(projectId: string, draft: ProjectDraft): Promise<void> {
  const { uploadProjectAsset } = useProjectStore.getState();
  const failed: string[] = [];
  for (const { file, name } of listUploads(draft)) {
    await uploadProjectAsset(projectId, file, name).catch((error) => {
      console.error(`[CreateProjectWizard] Upload of ${name} failed:`, error);
      failed.push(name);
    });
  }
  if (failed.length === 0) return;
  const message = t('createProject.uploadPartialFail', { files: failed.join(', ') });
  const reason = explainUnusable(failed);
  // Without the photos agents draw the product from words alone: that must not go by unseen.
  const duration = reason ? Number.POSITIVE_INFINITY : 6000;
  useToastStore.getState().addToast({ message: [message, reason].filter(Boolean).join('\n'), duration });
}
