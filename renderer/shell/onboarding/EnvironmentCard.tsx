import { CircleDashed, RotateCw } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { useTranslation } from '../../language';
import { IconButton, ProgressBar, Spinner, TickIcon, WarningIcon } from '../../widgets';

/** "absent": it is not there, and nothing is wrong. "broken" needs mending. */
export type Sign = 'ready' | 'absent' | 'broken' | 'busy';

const SIGNS: Record<Sign, ReactNode> = {
  ready: <TickIcon />,
  absent: <CircleDashed size={16} />,
  broken: <WarningIcon />,
  busy: <Spinner />,
};

interface EnvironmentCardProps {
  ref?: Ref<HTMLLIElement>;
  name: string;
  sign: Sign;
  state: ReactNode;
  hint?: string;
  /** Work under way: its words, and its share if that is known. */
  work?: { label: string; share?: number };
  action?: ReactNode;
  /** Without it there is nothing to look at anew just now. */
  onRecheck?: () => void;
  /** Takes the place of the buttons, in its full width. */
  question?: ReactNode;
  /** Further ways to go on, under the text. */
  children?: ReactNode;
}

/** One thing that the studio works with. All of them stand in one list, so that its signs are read at a glance. */
export function EnvironmentCard(props: EnvironmentCardProps) {
  const { t } = useTranslation();
  const { ref, name, sign, state, hint, work, action, onRecheck, question, children } = props;
  return (
    <li ref={ref} className="dependency-card" aria-label={name}>
      <span className={`dependency-card__sign dependency-card__sign--${sign}`}>{SIGNS[sign]}</span>
      <div>
        {/* A change is told together with the name of what has changed. */}
        <p className="dependency-card__line" role="status">
          <b>{name}</b>
          <span className="dependency-card__state">{state}</span>
        </p>
        {work && <ProgressBar {...work} />}
        {hint && !question && <p className="dependency-card__hint">{hint}</p>}
        {children}
      </div>
      {question ?? (
        <div className="dependency-card__actions">
          {action}
          <IconButton
            label={t('onboarding.step1.recheck')}
            aria-label={`${t('onboarding.step1.recheck')} ${name}`}
            disabled={!onRecheck}
            onClick={onRecheck}
          >
            <RotateCw size={16} />
          </IconButton>
        </div>
      )}
    </li>
  );
}

/** The sign of a phase, in grey: the bar beside it has the colour. */
export function PhaseIcon({ children }: { children: string }) {
  return (
    <span className="dependency-card__phase" aria-hidden>
      {children}
    </span>
  );
}
