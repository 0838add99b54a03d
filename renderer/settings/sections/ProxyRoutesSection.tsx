/*
 * Shows the proxy routes of the local settings as a list that is folded away at first. Adding,
 * editing and removing go through change, which works on the newest list and replaces it with a
 * new array. Routes are addressed by their index, while the React keys come from useStableNames;
 * removal therefore has to update both lists in step.
 */
import { useRef, useState } from 'react';
import type { ProxyRouteConfig } from '../../../common/settings';
import { useTranslation } from '../../language';
import { Button, CaretDownIcon, CaretRightIcon } from '../../widgets';
import { ProxyRouteCard } from './ProxyRouteCard';
import { createProxyRoute } from './proxyRoutes';
import type { SectionProps } from './SectionProps';
import './ProxyRoutesSection.css';

/** For experts: endpoints that go to another service than the gateway. */
export function ProxyRoutesSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const { proxyRoutes } = localSettings;
  // Called whether or not the list is open, as hooks must be, so the names outlast folding.
  const names = useStableNames(proxyRoutes.length);

  // The edit must return a new array and leave the one it gets alone, as with, toSpliced and the
  // spread do.
  function change(edit: (routes: ProxyRouteConfig[]) => ProxyRouteConfig[]) {
    setLocalSettings((settings) => ({ ...settings, proxyRoutes: edit(settings.proxyRoutes) }));
  }

  return (
    <div className="proxy-routes" data-settings-anchor="proxy">
      <button
        type="button"
        className="proxy-routes__toggle"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isOpen ? <CaretDownIcon /> : <CaretRightIcon />}
        {t('settings.advancedSettings')}
        <small>{t('settings.proxyRoutes')}</small>
      </button>
      {isOpen && (
        <>
          <p className="proxy-routes__note">{t('settings.proxyRoutesUnused')}</p>
          {proxyRoutes.length === 0 && (
            <p className="proxy-routes__note">
              <strong>{t('settings.noRoutes')}</strong>
              {t('settings.noRoutesDesc')}
            </p>
          )}
          {proxyRoutes.map((route, index) => (
            <ProxyRouteCard
              key={names[index]}
              route={route}
              onUpdate={(next) => change((routes) => routes.with(index, next))}
              onRemove={() => {
                // Takes out the name of this very route before the next render. With names 1, 2, 3
                // and the second route removed, 1 and 3 remain; without this, useStableNames would
                // cut the end, and the third route would take over the second's card with what was
                // typed there.
                names.splice(index, 1);
                change((routes) => routes.toSpliced(index, 1));
              }}
            />
          ))}
          <Button
            className="proxy-routes__add"
            onClick={() => change((routes) => [...routes, createProxyRoute(routes)])}
          >
            {t('settings.addRoute')}
          </Button>
        </>
      )}
    </div>
  );
}

/** Routes have no ids: each gets a name for as long as it is shown, so that what is typed in one stays there. */
function useStableNames(count: number): number[] {
  // One array for the life of the section, changed in place; nothing has to render because of it,
  // so the setter is not taken.
  const [names] = useState<number[]>([]);
  // Never counts down, so a new route doesn't get the name, and with it the state, of a removed
  // one: after 1 and 3 comes 4.
  const last = useRef(0);
  while (names.length < count) {
    last.current += 1;
    names.push(last.current);
  }
  // Cuts surplus names from the end when the list got shorter by some other way than the remove
  // button.
  names.length = count;
  return names;
}
