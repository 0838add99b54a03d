import {
  type CollectJobProgress,
  type CollectJobResult,
  SOCIAL_PLATFORMS,
  type SocialPlatform,
} from '../../../common/collectors';
import { t } from '../../language';

export type CollectStoreStatus =
  'idle' | 'collecting' | 'preview' | 'picking-directory' | 'downloading' | 'done' | 'error';

/** The collectors' names of their steps, and how far each is in the work on one post. */
const STEPS: readonly { says: string; key: string; weight?: number }[] = [
  { says: '准备下载', key: 'startingDownload', weight: 0.05 },
  { says: '准备录制', key: 'startingRecording', weight: 0.05 },
  { says: '获取播放地址', key: 'address', weight: 0.12 },
  // Before the next one, which it contains.
  { says: '下载视频流', key: 'picture', weight: 0.38 },
  { says: '下载视频', key: 'film', weight: 0.45 },
  { says: '下载音轨', key: 'sound', weight: 0.62 },
  { says: '合并音视频', key: 'merge', weight: 0.82 },
  { says: '检查连接', key: 'connection' },
  { says: '检查登录', key: 'signIn' },
  { says: '获取列表', key: 'list' },
  { says: '解析合集', key: 'mix' },
];
const PHASES = ['collecting', 'downloading', 'recording'];

/** "下载中 2/5：By the sea" */
export function formatCollectProgress({ phase, current, total, label = '' }: CollectJobProgress): string {
  const name = PHASES.includes(phase) ? t(`socialCollect.phases.${phase}`) : phase;
  const step = STEPS.find(({ says }) => label.endsWith(says));
  const words = step ? label.slice(0, -step.says.length) + t(`socialCollect.steps.${step.key}`) : label;
  const count = current > 0 ? ` ${current}/${total}` : '';
  return `${name}${count}${words && t('socialCollect.phases.of', { label: words })}`;
}

function downloadStepWeight(label: string): number {
  return STEPS.find(({ says, weight }) => weight && label.includes(says))?.weight ?? 0.2;
}

/** From 3 to 95: something has begun, and nothing has ended. */
export function estimateProgressPercent({
  phase,
  current,
  total,
  label = '',
}: CollectJobProgress): number | undefined {
  // Nobody knows how long a room stays live, or how long a list is.
  if (total === 0 || current === 0 || phase === 'recording') return undefined;
  const done = phase === 'collecting' ? current - 0.5 : Math.max(0, current - 1) + downloadStepWeight(label);
  return Math.min(95, Math.max(3, Math.round((Math.max(0, done) / total) * 100)));
}

/** What a post's card says of the last job. */
export type PostState =
  | { is: 'waiting' }
  | { is: 'working' }
  | { is: 'done'; paths: string[] }
  | { is: 'failed'; error: string }
  /** It has nothing to download. */
  | { is: 'skipped' };

interface JobFacts {
  /** The posts in their order. */
  ids: readonly string[];
  progress?: Pick<CollectJobProgress, 'phase' | 'current'>;
  result?: CollectJobResult;
}

export function postStates(
  platform: SocialPlatform,
  { ids, progress, result }: JobFacts,
): ReadonlyMap<string, PostState> {
  const { key } = SOCIAL_PLATFORMS[platform];
  const { phase, current = 0 } = progress ?? {};
  const hasWorkedOn = phase === 'done' || phase === 'error';
  const hasBroken = result?.failed.some((post) => post[key] === '*');
  /** Of a post in neither list. */
  const stateAt = (position: number): PostState['is'] => {
    if (phase === 'downloading' || phase === 'recording') {
      if (position === current) return 'working';
      return position < current ? 'skipped' : 'waiting';
    }
    return hasWorkedOn && !hasBroken ? 'skipped' : 'waiting';
  };
  const states = new Map(ids.map((id, index) => [id, { is: stateAt(index + 1) } as PostState]));
  for (const { paths, ...post } of result?.downloaded ?? []) {
    states.set(post[key] ?? '', { is: 'done', paths });
  }
  for (const { error, ...post } of result?.failed ?? []) {
    states.set(post[key] ?? '', error === 'Cancelled' ? { is: 'waiting' } : { is: 'failed', error });
  }
  return states;
}
