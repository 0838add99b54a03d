/*
 * Shows one of four browsers under a row of tabs. The active tab is kept in the project store, so
 * it outlasts the page, and a navigation can ask for another through its location state. The page
 * owns the places for tools and footer and passes their elements, with the scrolling column,
 * through LibrarySlots to the browser inside.
 */
import { type ComponentType, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { CentredPage, Tabs } from '../../widgets';
import { EffectsBrowser } from './effects/EffectsBrowser';
import { FontsBrowser } from './fonts/FontsBrowser';
import { LibrarySlots } from './LibrarySlots';
import { SfxBrowser } from './sounds/SfxBrowser';
import { VoicesBrowser } from './sounds/VoicesBrowser';
import './EditingLibrary.css';

/**
 * The order of the keys is the order of the tabs, and each key is also part of a translation key,
 * so a new browser needs a label under editingLibrary.tabs.
 */
const BROWSERS = {
  effects: EffectsBrowser,
  fonts: FontsBrowser,
  sfx: SfxBrowser,
  voices: VoicesBrowser,
} satisfies Record<string, ComponentType>;
type EditingLibraryTab = keyof typeof BROWSERS;

/** In the order in which they stand. */
const EDITING_LIBRARY_TABS = Object.keys(BROWSERS) as EditingLibraryTab[];

/** What agents edit with: effects, fonts, sounds and voices, to be seen and heard, and named to an agent. */
export function EditingLibraryPage() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { state, key } = useLocation();
  const active = useProjectStore(({ editingLibraryActiveTab }) => editingLibraryActiveTab);
  const setActive = useProjectStore((store) => store.setEditingLibraryActiveTab);
  // A stored name that is no tab falls back to 'effects'.
  const tab = EDITING_LIBRARY_TABS.find((name) => name === active) ?? 'effects';

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever comes here again may wish for the same tab
  useEffect(() => {
    // The router gives each navigation a new key, so asking twice for the same tab works even if
    // the user has switched in between. Unknown names are ignored.
    if (EDITING_LIBRARY_TABS.includes(state?.tab)) setActive(state.tab);
  }, [key, state, setActive]);

  // State setters serve as refs here: the elements exist only after the first commit, and setting
  // state renders again so that the browser gets them. Until then the slots are null.
  const [tools, setTools] = useState<HTMLElement | null>(null);
  const [foot, setFoot] = useState<HTMLElement | null>(null);
  const [column, setColumn] = useState<HTMLElement | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab begins at its top
  useLayoutEffect(() => void column?.scrollTo(0, 0), [tab]);

  // The object stays the same until one of the elements changes, so an ordinary render doesn't
  // hand LibrarySlots a new value.
  const slots = useMemo(() => ({ tools, foot, column }), [tools, foot, column]);
  const Browser = BROWSERS[tab];
  return (
    <CentredPage
      isFull
      column={setColumn}
      title={t('editingLibrary.title')}
      onBack={() => navigate('/')}
      actions={
        <>
          <Tabs
            label={t('editingLibrary.title')}
            value={tab}
            tabs={EDITING_LIBRARY_TABS.map((value) => ({ value, label: t(`editingLibrary.tabs.${value}`) }))}
            onChange={setActive}
          />
          <div ref={setTools} className="library-tools" />
        </>
      }
      foot={<div ref={setFoot} className="library-foot" />}
    >
      <LibrarySlots value={slots}>
        <Browser key={tab} />
      </LibrarySlots>
    </CentredPage>
  );
}
