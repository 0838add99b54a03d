import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../common/errors';
import { useTranslation } from '../language';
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
          const reason = (await isGone(projectId)) ? t('projects.gone') : messageOf(error, t('common.error'));
          useToastStore.getState().addToast({ message: reason });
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

/** Whether it was removed outside of the studio; the list then does without it, too. */
async function isGone(projectId: string): Promise<boolean> {
  const projects = await useProjectStore
    .getState()
    .loadProjects()
    .catch(() => undefined);
  return projects?.every(({ id }) => id !== projectId) ?? false;
}
