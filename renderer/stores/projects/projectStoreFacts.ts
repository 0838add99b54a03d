import type { AccountUser } from '../../../common/account';
import type { Announcement, HomeBanner } from '../../../common/home';
import type { ProjectRecord } from '../../../common/project';
import type { UpdatePolicy } from '../../../common/updates';
import type { VisualSpec } from '../../../common/visualSpec';

export type RightPanelMode = 'chat' | 'node-tree' | 'node-properties';

export interface StageContext {
  stageId: string;
  stageName: string;
}

export interface ChatActionTrigger extends StageContext {
  autoSend?: boolean;
  /** In place of the stage's own prompt. */
  customPrompt?: string;
  /** In place of the stage's own skills. */
  autoSelectSkillId?: string;
}

export interface OpenedFile {
  path: string;
  name: string;
  /** "markdown" or the structured kind of the file. */
  kind: string;
  content: string;
  savedContent: string;
  episodeId?: string;
  /** Where a media file lies, when its path tells only part of it. */
  absPath?: string;
}

/** What the root store of a window holds. */
export interface ProjectStoreFacts {
  sidebarCollapsed: boolean;
  leftSidebarWidth: number;
  rightPanelWidth: number;
  rightPanelVisible: boolean;
  /** The side panels for which the window is too narrow: whether each was open before. Open now, they lie over the page. */
  foldedPanels: { sidebar?: boolean; rightPanel?: boolean };
  seriesEpisodesExpanded: boolean;
  /** None means the home page. */
  activeProject: ProjectRecord | null;
  visualSpec: VisualSpec | null;
  projectList: ProjectRecord[];
  /** The list is an old one and the next is on its way: until it comes nobody knows the order. */
  isListAwaited: boolean;
  /** Why the list could not be read the last time. */
  listFailure: string | null;
  /** Asks the chat panel to prepare (or send) a prompt for a stage. */
  chatActionTrigger: ChatActionTrigger | null;
  chatStageContext: StageContext | null;
  accountLoggedIn: boolean;
  accountUser: AccountUser | null;
  editingStage: StageContext | null;
  inspirationTopic: string | null;
  showCreateDialog: boolean;
  openedFile: OpenedFile | null;
  guideHighlight: string | null;
  rightPanelMode: RightPanelMode;
  updatePolicy: UpdatePolicy;
  latestVersion: string;
  releaseNotes: string;
  downloadUrl: string;
  portableDownloadUrl: string;
  feedUrl: string;
  cooldownHours: number;
  updateDismissedAt: number | null;
  showUpdateDialog: boolean;
  memoryActiveTab: string;
  editingLibraryActiveTab: string;
  mediaTaskHistoryVisible: boolean;
  /** The same flag under its older name. */
  videoTaskHistoryVisible: boolean;
  announcements: Announcement[];
  showLaunchAnnouncement: boolean;
  homeBanners: HomeBanner[];
}

export const NO_UPDATE = {
  updatePolicy: 'none',
  latestVersion: '',
  releaseNotes: '',
  downloadUrl: '',
  portableDownloadUrl: '',
  feedUrl: '',
  cooldownHours: 24,
  updateDismissedAt: null,
} satisfies Partial<ProjectStoreFacts>;

export const INITIAL_FACTS: ProjectStoreFacts = {
  sidebarCollapsed: false,
  leftSidebarWidth: 240,
  rightPanelWidth: 360,
  rightPanelVisible: true,
  foldedPanels: {},
  seriesEpisodesExpanded: false,
  activeProject: null,
  visualSpec: null,
  projectList: [],
  isListAwaited: true,
  listFailure: null,
  chatActionTrigger: null,
  chatStageContext: null,
  accountLoggedIn: false,
  accountUser: null,
  editingStage: null,
  inspirationTopic: null,
  showCreateDialog: false,
  openedFile: null,
  guideHighlight: null,
  rightPanelMode: 'chat',
  ...NO_UPDATE,
  showUpdateDialog: false,
  memoryActiveTab: 'mediaTasks',
  editingLibraryActiveTab: 'effects',
  mediaTaskHistoryVisible: false,
  videoTaskHistoryVisible: false,
  announcements: [],
  showLaunchAnnouncement: false,
  homeBanners: [],
};

/** Kept between starts, so that the window looks as it was left before the main process has answered. */
export const KEPT_FACTS = [
  'sidebarCollapsed',
  'leftSidebarWidth',
  'rightPanelWidth',
  'rightPanelVisible',
  'seriesEpisodesExpanded',
  'projectList',
  'accountLoggedIn',
  'accountUser',
] as const satisfies (keyof ProjectStoreFacts)[];

/** Verbs that only put their argument in its place. */
export const SETTERS = {
  setGuideHighlight: 'guideHighlight',
  setActiveProject: 'activeProject',
  setVisualSpec: 'visualSpec',
  setProjectList: 'projectList',
  setChatActionTrigger: 'chatActionTrigger',
  setChatStageContext: 'chatStageContext',
  setAccountLoggedIn: 'accountLoggedIn',
  setAccountUser: 'accountUser',
  setEditingStage: 'editingStage',
  setInspirationTopic: 'inspirationTopic',
  setShowCreateDialog: 'showCreateDialog',
  setOpenedFile: 'openedFile',
  setRightPanelMode: 'rightPanelMode',
  setShowUpdateDialog: 'showUpdateDialog',
  setMemoryActiveTab: 'memoryActiveTab',
  setEditingLibraryActiveTab: 'editingLibraryActiveTab',
  setAnnouncements: 'announcements',
  setShowLaunchAnnouncement: 'showLaunchAnnouncement',
  setHomeBanners: 'homeBanners',
} as const satisfies Record<string, keyof ProjectStoreFacts>;

export type Setters = {
  [Name in keyof typeof SETTERS]: (value: ProjectStoreFacts[(typeof SETTERS)[Name]]) => void;
};
