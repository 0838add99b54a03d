/*
 * Deletes one project after a confirmation. Both confirming buttons run the same function and
 * differ only in its flag: true for a permanent deletion, false for the plain one. The store does
 * the work, and its answer decides whether the home route is entered before the dialog closes; a
 * failure shows as a notice instead.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../common/errors';
import type { ProjectRecord } from '../../common/project';
import { useTranslation } from '../language';
import { useProjectStore } from '../stores';
import { Button, Dialog, Notice } from '../widgets';

/** Asks whether the files should go too. */
export function DeleteProjectDialog({ project, onClose }: { project: ProjectRecord; onClose: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Locks only the two confirming buttons. Cancel still works meanwhile, so onClose can be called
  // once by the user and again when the deletion ends.
  const [isDeleting, setIsDeleting] = useState(false);
  const [error, setError] = useState('');

  async function remove(permanent: boolean) {
    setIsDeleting(true);
    setError('');
    try {
      const wasOpen = await useProjectStore.getState().deleteProject(project, permanent);
      if (wasOpen) navigate('/');
      onClose();
    } catch (failure) {
      console.error('[AppShell] Failed to delete project:', failure);
      setError(messageOf(failure, t('common.error')));
      // Only a failure unlocks the buttons for another try; after a success the owner is expected
      // to take the dialog away in onClose.
      setIsDeleting(false);
    }
  }

  return (
    <Dialog
      title={t('sidebar.deleteConfirmTitle')}
      onClose={onClose}
      footer={
        <>
          <Button tone="danger" disabled={isDeleting} onClick={() => remove(true)}>
            {t('sidebar.deletePermanently')}
          </Button>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={isDeleting} onClick={() => remove(false)}>
            {t('common.delete')}
          </Button>
        </>
      }
    >
      <p>
        <strong>{project.topic}</strong>
      </p>
      <p className="tl-dialog__text">{t('sidebar.deleteConfirmMessage')}</p>
      {error && <Notice tone="danger">{error}</Notice>}
    </Dialog>
  );
}
