import type { ReactNode } from 'react';
import { useTranslation } from '../language';
import { EmptyState } from './Status';

interface LeftOutProps {
  room: 'skills' | 'inspiration' | 'classroom' | 'prompts' | 'stock' | 'filmTools';
  icon: ReactNode;
}

/** Fills a room whose content comes through the account service, in a version without one. It says what to do instead. */
export function LeftOut({ room, icon }: LeftOutProps) {
  const { t } = useTranslation();
  return <EmptyState icon={icon} title={t(`leftOut.${room}.title`)} text={t(`leftOut.${room}.text`)} />;
}
