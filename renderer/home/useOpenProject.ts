import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../common/errors';
import { t, useTranslation } from '../language';
import { projectRoutes, useProjectStore } from '../stores';
import { useToastStore } from '../widgets';

// Projects open one after the other, wherever the user asked for them: the main process follows the files of the one
// that was opened last, which must be the one that the window shows.
let wantedId: string | undefined;
let underWay: Promise<void> = Promise.resolve();

/** Leaves the open project, and one that is on its way, for the home page. */
export function useGoHome(): () => void {
  const navigate = useNavigate();
  return () => {
    wantedId = undefined;
    useProjectStore.getState().closeProject();
    navigate('/');
  };
}

/** Opens a project on its first page. `openingId` names it meanwhile: an old project is brought up to date first. */
export function useOpenProject() {
  const navigate = useNavigate();
  const { t } = useTranslation();
  const [openingId, setOpeningId] = useState<string | null>(null);

  const openProject = useCallback(
    async (projectId: string) => {
      // The second press of a double click.
      if (wantedId === projectId) return;
      wantedId = projectId;
      setOpeningId(projectId);
      underWay = underWay.then(async () => {
        if (wantedId !== projectId) return;
        try {
          const project = await useProjectStore.getState().openProject(projectId);
          if (wantedId) navigate(projectRoutes.overview(project.id));
          // Its user has gone home meanwhile.
          else useProjectStore.getState().closeProject();
        } catch (error) {
          console.error('[AppShell] openProject failed:', error);
          const name = nameOf(projectId);
          const reason = (await reasonInList(projectId)) ?? messageOf(error, t('common.error'));
          useToastStore.getState().addToast({ message: t('projects.openFailed', { name, reason }) });
        }
        if (wantedId === projectId) wantedId = undefined;
      });
      await underWay;
      setOpeningId((id) => (id === projectId ? null : id));
    },
    [navigate, t],
  );
  return { openProject, openingId };
}

function nameOf(projectId: string): string {
  const { projectList } = useProjectStore.getState();
  return projectList.find(({ id }) => id === projectId)?.topic || projectId;
}

/** It may have been removed outside of the studio: the list then does without it, too. Or its whole disk is away. */
async function reasonInList(projectId: string): Promise<string | undefined> {
  try {
    const projects = await useProjectStore.getState().loadProjects();
    return projects.some(({ id }) => id === projectId) ? undefined : t('projects.gone');
  } catch (error) {
    return messageOf(error);
  }
}
