import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';

/** How a message is meant: a hint, good news, something to look at, a failure. */
export type NoticeTone = 'accent' | 'success' | 'warning' | 'danger';

const ICONS: Record<NoticeTone, LucideIcon> = {
  accent: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
};

/** The sign of a notice, so that its tone does not hang on its colour alone. */
export function ToneIcon({ tone }: { tone: NoticeTone }) {
  const Icon = ICONS[tone];
  return <Icon className={`tl-tone-icon tl-tone-icon--${tone}`} aria-hidden />;
}
