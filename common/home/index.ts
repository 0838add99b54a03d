import { linkIdOf, TOOL_OPENERS, TOOL_WINDOWS, type ToolWindow } from '../toolWindows';

/** What a banner on the home screen may open: a page over the frame, or a tool in a window of its own. */
export type HomeLinkTarget = { id: string; labelZh: string; labelEn: string } & (
  | { kind: 'overlay'; route: string }
  | { kind: 'tool'; toolOpenKey: string }
);

const overlay = (id: string, labelZh: string, labelEn: string): HomeLinkTarget => ({
  id,
  labelZh,
  labelEn,
  kind: 'overlay',
  route: `/${id}`,
});

const tools = TOOL_OPENERS.map(({ route, opener }): HomeLinkTarget => {
  const { title, link }: ToolWindow = TOOL_WINDOWS[route];
  return {
    id: linkIdOf(route),
    labelZh: link?.zh ?? title.zh,
    labelEn: link?.en ?? title.en,
    kind: 'tool',
    toolOpenKey: opener,
  };
});

export const HOME_LINK_TARGETS: readonly HomeLinkTarget[] = [
  overlay('inspiration', '灵感库', 'Inspiration'),
  overlay('tools-marketplace', '小工具市场', 'Tools Marketplace'),
  overlay('skills-marketplace', 'Skills 市场', 'Skills Marketplace'),
  overlay('editing-library', '素材/效果库', 'Editing Library'),
  ...tools,
];

export function getHomeLinkTarget(id: string | null | undefined): HomeLinkTarget | null {
  return HOME_LINK_TARGETS.find((target) => target.id === id) ?? null;
}

/** A banner of the home page, as the hosted table lists them. */
export interface HomeBanner {
  id: string;
  title: string;
  subtitle: string | null;
  imageUrl: string | null;
  posterUrl: string | null;
  /** One of `HOME_LINK_TARGETS`, or nothing to open. */
  linkTarget: string | null;
  sortOrder: number;
}

/** An announcement shown once at the start; the hosted row as it stands. */
export interface Announcement {
  id: string;
  type: 'video' | 'image';
  media_url: string | null;
  title: string;
  /** Markdown. */
  body: string | null;
  action_label: string | null;
  action_url: string | null;
  sort_order: number;
  enabled: boolean;
  publish_at: string | null;
  expires_at: string | null;
  min_app_version: string | null;
}
