/*
 * Lists the tools as a grid of buttons, each of which opens a tool window. TOOL_OPENERS sets the
 * order and gives the opener key, TOOL_PAGES supplies the icon for the route, and the home link
 * target supplies the name.
 */
import { getHomeLinkTarget } from '../../common/home';
import { linkIdOf, TOOL_OPENERS } from '../../common/toolWindows';
import { RoomButton } from '../frame';
import { useTranslation } from '../language';
import { openToolWindowByKey } from '../stores';
import { TOOL_PAGES } from '../toolWindows';
import { CentredPage } from '../widgets';
import { useLeaveOverlay } from './OverlayPage';
import './ToolsMarketplace.css';

/** The tools that run in windows of their own. */
export function ToolsMarketplace() {
  const { t, language } = useTranslation();
  const leave = useLeaveOverlay();
  return (
    <CentredPage title={t('topBar.toolsMarketplace')} onBack={leave}>
      <div className="tools-marketplace__grid">
        {TOOL_OPENERS.map(({ route, opener }) => {
          const { Icon } = TOOL_PAGES[route];
          const target = getHomeLinkTarget(linkIdOf(route));
          // Chinese takes labelZh, and any other language takes labelEn. Without a target or a
          // label the text is empty, so a new tool needs a home link target to have a name.
          const label = (language === 'zh' ? target?.labelZh : target?.labelEn) ?? '';
          return (
            <RoomButton
              key={route}
              label={label}
              showsLabel
              className="tools-marketplace__tool tl-card"
              onClick={() => openToolWindowByKey(opener)}
            >
              <Icon size={20} strokeWidth={1.6} />
              {label}
            </RoomButton>
          );
        })}
      </div>
    </CentredPage>
  );
}
