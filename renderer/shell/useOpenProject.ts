import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../common/errors';
import { useTranslation } from '../language';
import { projectRoutes, useProjectStore } from '../stores';
import { useToastStore } from '../widgets';

/** Opens a project on its first page. `openingId` names it meanwhile: an old project is brought up to date first. */
export function useOpenProject() {
  const navigate = useNavigate();
  const { t } = useTranslation();
  const [openingId, setOpeningId] = useState<string | null>(null);
  const openProject = useCallback(
    async (projectId: string) => {
      setOpeningId(projectId);
      try {
        const project = await useProjectStore.getState().openProject(projectId);
        navigate(projectRoutes.overview(project.id));
      } catch (error) {
        console.error('[AppShell] openProject failed:', error);
        useToastStore.getState().addToast({ message: messageOf(error, t('common.error')) });
      } finally {
        setOpeningId(null);
      }
    },
    [navigate, t],
  );
  return { openProject, openingId };
}
