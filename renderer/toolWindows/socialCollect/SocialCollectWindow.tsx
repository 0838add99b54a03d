/*
 * Puts the tool together: a list of platforms at the side, the posts of the open one in the
 * middle, and its actions at the foot. The open platform is the only state held here; inputs,
 * posts and jobs live in one store per platform and so outlast a switch. Panel, grid and actions
 * receive just the platform id and read the same store, so a change made in one shows in the
 * others.
 */
import { Bookmark, Film, type LucideIcon, MessageCircle, Music, Tv } from 'lucide-react';
import { useState } from 'react';
import { SOCIAL_PLATFORM_IDS, type SocialPlatform } from '../../../common/collectors';
import { useTranslation } from '../../language';
import { ToolJob, ToolWindow } from '../frame';
import { CollectActions } from './CollectActions';
import { CollectorPanel } from './CollectorPanel';
import { COLLECT_STORES } from './collectStores';
import { SocialPreviewGrid } from './SocialPreviewGrid';
import './SocialCollect.css';

/**
 * Typed as a `Record`, so a platform added to `SocialPlatform` does not compile until it has an
 * icon and a name here.
 */
const LOOKS: Record<SocialPlatform, { Icon: LucideIcon; nameKey: string }> = {
  xhs: { Icon: Bookmark, nameKey: 'socialCollect.platformXhs' },
  douyin: { Icon: Music, nameKey: 'socialCollect.platformDouyin' },
  channels: { Icon: MessageCircle, nameKey: 'socialCollect.platformChannels' },
  kuaishou: { Icon: Film, nameKey: 'socialCollect.platformKuaishou' },
  bilibili: { Icon: Tv, nameKey: 'socialCollect.platformBilibili' },
};

/** Posts of five platforms, found in the user's own browser and downloaded into a folder of his choice. */
export function SocialCollectWindow({ query }: { query: URLSearchParams }) {
  const { t } = useTranslation();
  // The query is read on the first render only. Comparing it with the known ids turns free text
  // into a `SocialPlatform`; a missing or unknown value opens `xhs`.
  const [platform, setPlatform] = useState<SocialPlatform>(
    SOCIAL_PLATFORM_IDS.find((id) => id === query.get('platform')) ?? 'xhs',
  );
  const { items, selectedIds, job } = COLLECT_STORES[platform]();
  // The foot also appears for a job without posts: a download found running after the window was
  // reopened has no items in the store.
  const hasPosts = items.length > 0;

  return (
    <ToolWindow
      route="social-collect"
      input={SOCIAL_PLATFORM_IDS.map((id) => {
        const { Icon, nameKey } = LOOKS[id];
        const isOpen = id === platform;
        // Only the open entry mounts its panel, which starts the readiness check of that platform
        // alone.
        return (
          <ToolJob
            key={id}
            icon={<Icon size={18} />}
            sense="seen"
            name={t(nameKey)}
            state={<PlatformState platform={id} />}
            isOpen={isOpen}
            onOpen={() => setPlatform(id)}
          >
            {isOpen && <CollectorPanel key={id} platform={id} />}
          </ToolJob>
        );
      })}
      head={
        hasPosts && (
          <>
            <h2>{t('socialCollect.found', { count: items.length })}</h2>
            <span className="tl-figures">
              {t('socialCollect.selected')} {selectedIds.size}/{items.length}
            </span>
          </>
        )
      }
      foot={(hasPosts || job) && <CollectActions platform={platform} />}
    >
      <SocialPreviewGrid key={platform} platform={platform} />
    </ToolWindow>
  );
}

/** How far it is, also of a platform that is not in sight. */
function PlatformState({ platform }: { platform: SocialPlatform }) {
  const { status, items, job, progress } = COLLECT_STORES[platform]();
  // Collecting and downloading report in different places: the store's own `progress`, and that of
  // the job.
  const now = status === 'downloading' ? job?.progress : status === 'collecting' ? progress : undefined;
  // A recording has no meaningful count and falls through to the dots. Otherwise post 2 of 5 reads
  // `2/5`.
  if (now && now.phase !== 'recording') return `${now.current}/${now.total}`;
  if (status === 'downloading' || status === 'collecting') return '…';
  // Gives false for an empty list, which React leaves out; the bare length would be printed as 0.
  return items.length > 0 && items.length;
}
