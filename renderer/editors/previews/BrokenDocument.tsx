import { TriangleAlert } from 'lucide-react';
import { useTranslation } from '../../language';
import { EmptyState } from '../../widgets';

/** Stands for a document that cannot be read. What its reader says about it is for developers. */
export function BrokenDocument({ reason }: { reason?: string }) {
  const { t } = useTranslation();
  return <EmptyState icon={<TriangleAlert size={24} />} title={t('previews.documentFailed')} text={reason} />;
}
