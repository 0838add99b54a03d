import type { ReactNode } from 'react';
import { hasHostedService } from '../../hasHostedService';
import { Notice } from '../../widgets';

/** Why a node has no model. In a version without an account service nobody can do anything about it: that is no alarm. */
export function MissingModel({ children }: { children: ReactNode }) {
  return <Notice tone={hasHostedService() ? 'danger' : 'accent'}>{children}</Notice>;
}
