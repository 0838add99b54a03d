/*
 * Fills the home page while the project list is empty. The large button only sets a flag in the
 * project store that asks for the create dialog; nothing is created here. Below it, a hint leads
 * to the gateway settings, and to the sign-in page where there is a hosted service. The hint reads
 * both stores itself, so it comes and goes without the rest being told.
 */
import { Link, Plus } from 'lucide-react';
import { useNavigate } from 'react-router';
import { hasHostedService } from '../hasHostedService';
import { useTranslation } from '../language';
import { useProjectStore, useSettingsStore } from '../stores';
import { Button } from '../widgets';
import './FirstProject.css';

/** The shapes that films have. */
const FRAMES = [
  { ratio: '9 / 16', tone: 'var(--tl-tone-violet)' },
  { ratio: '16 / 9', tone: 'var(--tl-accent)' },
  { ratio: '1', tone: 'var(--tl-tone-amber)' },
];

/** In a studio without projects: one large button that leads to the first. */
export function FirstProject() {
  const { t } = useTranslation();
  return (
    <section className="first-project">
      <div className="first-project__block project-list-recent">
        <h2>{t('projects.personalRecentProjects')}</h2>
        <button
          type="button"
          className="first-project__create"
          onClick={() => useProjectStore.getState().setShowCreateDialog(true)}
        >
          <span className="first-project__frames" aria-hidden>
            {FRAMES.map(({ ratio, tone }, at) => (
              <span
                key={ratio}
                className="first-project__frame"
                style={{ aspectRatio: ratio, '--tone': tone } as React.CSSProperties}
              >
                {at === 1 && (
                  <span className="first-project__plus">
                    <Plus size={20} />
                  </span>
                )}
              </span>
            ))}
          </span>
          <strong>{t('projects.startCreating')}</strong>
          <small>{t('projects.noProjectsDesc')}</small>
        </button>
        <WayIn />
      </div>
    </section>
  );
}

/** Without an account or a gateway no agent can work. It goes as soon as there is one of them. */
function WayIn() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  // Settings that are still null count as no answer yet, not as a missing gateway: the result is
  // then false and the hint stays away instead of flashing up during the start. An empty key in
  // loaded settings does count as missing.
  const hasNoGateway = useSettingsStore(({ settings }) => settings !== null && !settings.newApi.apiKey);
  // Either one is enough to hide the hint: a user who is logged in does not see it even with an
  // empty key.
  if (isLoggedIn || !hasNoGateway) return null;
  return (
    <aside className="way-in">
      <Link size={20} />
      <p>
        <b>{t('settings.newApi')}</b>
        {t('settings.gateway.signedOutHint')}
      </p>
      <Button size="large" onClick={() => navigate('/settings', { state: { section: 'api' } })}>
        {t('sidebar.settings')}
      </Button>
      {hasHostedService() && (
        <Button size="large" className="way-in__sign-in" onClick={() => navigate('/account')}>
          {t('account.signIn')}
        </Button>
      )}
    </aside>
  );
}
