import { ArrowLeft, DoorClosed } from 'lucide-react';
import { useTranslation } from '../language';
import { Button, EmptyState } from '../widgets';

/** Stands where a page of a later version will be, for whoever gets here by an old link. */
export function ClosedPage({ onLeave }: { onLeave?: () => void }) {
  const { t } = useTranslation();
  return (
    <EmptyState
      icon={<DoorClosed size={28} strokeWidth={1.4} />}
      title={t('rooms.notYet')}
      text={t('rooms.notYetDesc')}
      action={
        onLeave && (
          <Button onClick={onLeave}>
            <ArrowLeft size={16} />
            {t('rooms.goBack')}
          </Button>
        )
      }
    />
  );
}
