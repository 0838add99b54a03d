import {
  Captions,
  Clapperboard,
  Download,
  GraduationCap,
  Grid2x2,
  Images,
  type LucideIcon,
  Mic,
  PersonStanding,
  ScanSearch,
} from 'lucide-react';
import { HOME_LINK_TARGETS } from '../../common/home';
import { RoomButton } from '../frame';
import { useTranslation } from '../language';
import { openToolWindowByKey } from '../stores';
import { CentredPage } from '../widgets';
import { useLeaveOverlay } from './OverlayPage';
import './ToolsMarketplace.css';

const TOOL_ICONS: Record<string, LucideIcon> = {
  'image-splitter': Grid2x2,
  'prompt-gallery': Images,
  'lip-sync-video': Mic,
  'motion-replicate': PersonStanding,
  'ai-video-edit': Clapperboard,
  'mini-classroom': GraduationCap,
  'asr-tool': Captions,
  'video-vudezi': ScanSearch,
  'social-collect': Download,
};

/** The tools that run in windows of their own. */
export function ToolsMarketplace() {
  const { t, language } = useTranslation();
  const leave = useLeaveOverlay();
  return (
    <CentredPage title={t('topBar.toolsMarketplace')} onBack={leave}>
      <div className="tools-marketplace__grid">
        {HOME_LINK_TARGETS.map((target) => {
          if (target.kind !== 'tool') return null;
          const Icon = TOOL_ICONS[target.id] ?? Clapperboard;
          const label = language === 'zh' ? target.labelZh : target.labelEn;
          return (
            <RoomButton
              key={target.id}
              room={target.id}
              label={label}
              showsLabel
              className="tools-marketplace__tool"
              onClick={() => openToolWindowByKey(target.toolOpenKey)}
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
