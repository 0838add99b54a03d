import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { IpcResult } from '../../../bridge';
import type { ProjectAsset } from '../../../common/assets';
import type { CreateProjectRequest } from '../../../common/createProject';
import { messageOf } from '../../../common/errors';
import { getHomeLinkTarget } from '../../../common/home';
import type { ProjectRecord, ProjectType } from '../../../common/project';
import { type EpisodeSummary, isSeriesProject, isSeriesWorkspace } from '../../../common/series';
import type { UpdateInfo } from '../../../common/updates';
import { useToastStore } from '../../widgets';
import { dataOf } from '../dataOf';
import { keptFieldsStorage } from '../keptFieldsStorage';
import { latestOnly } from '../latestOnly';
import { openToolWindowByKey } from '../openToolWindow';
import { storeText } from '../storedTexts';
import { chosenPanels } from './fitPanels';
import {
  INITIAL_FACTS,
  KEPT_FACTS,
  NO_UPDATE,
  type ProjectStoreFacts,
  SETTERS,
  type Setters,
} from './projectStoreFacts';
import { readVisualSpec } from './visualSpec';

interface Verbs {
  toggleSidebar(): void;
  toggleRightPanel(): void;
  toggleSeriesEpisodesExpanded(): void;
  /** Held between 180 and 480 px. */
  setLeftSidebarWidth(width: number): void;
  /** Held between 280 and 600 px. */
  setRightPanelWidth(width: number): void;
  clearAccount(): void;
  setUpdateInfo(info: UpdateInfo): void;
  dismissUpdate(): void;
  clearUpdateInfo(): void;
  setMediaTaskHistoryVisible(visible: boolean): void;
  setVideoTaskHistoryVisible(visible: boolean): void;
  loadHomeBanners(): Promise<void>;
  /** Opens the target's tool window, or answers the route to go to. */
  activateHomeBannerLink(id: string | null | undefined): Promise<string | undefined>;
  loadProjects(): Promise<ProjectRecord[]>;
  createProject(request: CreateProjectRequest): Promise<ProjectRecord>;
  /** With its chat memory; `permanent` removes its folder too. Answers whether it was the open project. */
  deleteProject(project: Pick<ProjectRecord, 'id' | 'slug'>, permanent: boolean): Promise<boolean>;
  /** Among the assets of the project, or of one of its episodes. */
  uploadProjectAsset(
    projectId: string,
    file: File,
    fileName: string,
    episodeId?: string,
  ): Promise<ProjectAsset>;
  openProject(projectId: string): Promise<ProjectRecord>;
  /** Takes over what others have changed in the record of the open project. */
  readProjectAgain(projectId: string): Promise<void>;
  /** Back to the home page. */
  closeProject(): void;
  renameProject(id: string, projectId: string, topic: string): Promise<void>;
  setProjectChatModel(projectId: string, modelId: string): Promise<void>;
  setProjectEditingBackend(projectId: string, backendId: string): Promise<void>;
  setProjectType(projectId: string, projectType: ProjectType): Promise<void>;
  setProjectAutoApprove(projectId: string, autoApprove: boolean): Promise<void>;
  setActiveEpisodeId(projectId: string, episodeId: string): Promise<void>;
  addEpisode(projectId: string, title: string, logline?: string): Promise<EpisodeSummary>;
  renameEpisode(projectId: string, episodeId: string, title: string): Promise<EpisodeSummary>;
  extractSubtitlesFromMedia(path: string): Promise<unknown>;
}

const NO_PROJECT = {
  activeProject: null,
  visualSpec: null,
  editingStage: null,
  openedFile: null,
  chatStageContext: null,
} satisfies Partial<ProjectStoreFacts>;

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

const beginBannerRequest = latestOnly();
const beginListRequest = latestOnly();

/** The root store of a window: the projects, the open one, the account, the layout and the dialogs of the frame. */
export const useProjectStore = create<ProjectStoreFacts & Setters & Verbs>()(
  persist(
    (set, get) => {
      const setters = Object.fromEntries(
        Object.entries(SETTERS).map(([name, fact]) => [name, (value: unknown) => set({ [fact]: value })]),
      ) as Setters;

      /** Shows a changed record wherever the store holds it. */
      function replaceProject(record: ProjectRecord): void {
        set(({ activeProject, projectList }) => ({
          activeProject: activeProject?.id === record.id ? record : activeProject,
          projectList: projectList.map((project) => (project.id === record.id ? record : project)),
        }));
      }

      async function updateProject(projectId: string, updates: Partial<ProjectRecord>, fallback: string) {
        const { activeProject } = get();
        // Whatever is open by now, it is a change of the project it names.
        const id = activeProject?.id === projectId ? projectId : undefined;
        replaceProject(dataOf(await appBridge.project.update({ id, projectId, updates }), fallback));
      }

      /** For callers who have changed the projects: their work is done, whether the list can be read again or not. */
      function reloadProjects(): Promise<ProjectRecord[]> {
        return get()
          .loadProjects()
          .catch((error) => {
            console.error('[useProjectStore] Project list not reloaded:', error);
            return [];
          });
      }

      function requireSeries(projectId: string): void {
        const { activeProject } = get();
        if (activeProject?.id !== projectId || !isSeriesWorkspace(activeProject)) {
          throw new Error('notSeriesProject');
        }
      }

      function takeEpisode(
        answer: IpcResult<{ project: ProjectRecord; episode: EpisodeSummary }>,
        fallback: string,
      ): EpisodeSummary {
        const { project, episode } = dataOf(answer, fallback);
        set({ activeProject: project });
        replaceProject(project);
        return episode;
      }

      return {
        ...INITIAL_FACTS,
        ...setters,
        toggleSidebar: () => set((state) => ({ sidebarCollapsed: !state.sidebarCollapsed })),
        toggleRightPanel: () => set((state) => ({ rightPanelVisible: !state.rightPanelVisible })),
        toggleSeriesEpisodesExpanded: () =>
          set((state) => ({ seriesEpisodesExpanded: !state.seriesEpisodesExpanded })),
        setLeftSidebarWidth: (width) => set({ leftSidebarWidth: clamp(width, 180, 480) }),
        setRightPanelWidth: (width) => set({ rightPanelWidth: clamp(width, 280, 600) }),
        clearAccount: () => set({ accountLoggedIn: false, accountUser: null }),

        setUpdateInfo: ({ currentVersion: _, policy, portableDownloadUrl = '', ...info }) =>
          set({ ...info, updatePolicy: policy, portableDownloadUrl, updateDismissedAt: null }),
        dismissUpdate() {
          const now = Date.now();
          // Read by the next start's version check.
          storeText('updateDismissedAt', String(now));
          set({ updateDismissedAt: now });
        },
        clearUpdateInfo: () => set(NO_UPDATE),
        setMediaTaskHistoryVisible: (visible) =>
          set({ mediaTaskHistoryVisible: visible, videoTaskHistoryVisible: visible }),
        setVideoTaskHistoryVisible: (visible) => get().setMediaTaskHistoryVisible(visible),

        async loadHomeBanners() {
          const isLatest = beginBannerRequest();
          const answer = await appBridge.homeBanner.getActive().catch(() => undefined);
          if (isLatest()) set({ homeBanners: answer?.success ? answer.data : [] });
        },
        async activateHomeBannerLink(id) {
          const target = getHomeLinkTarget(id);
          if (target?.kind === 'overlay') return target.route;
          if (target) await openToolWindowByKey(target.toolOpenKey);
          return undefined;
        },

        async loadProjects() {
          const isLatest = beginListRequest();
          try {
            const projectList = dataOf(await appBridge.project.list(), 'Failed to load projects');
            if (isLatest()) set({ projectList, isListAwaited: false, listFailure: null });
            return projectList;
          } catch (error) {
            // The old one is better than none.
            if (isLatest()) set({ isListAwaited: false, listFailure: messageOf(error) });
            throw error;
          }
        },
        async createProject(request) {
          const { pipelineKind = 'video', projectType = 'general' } = request;
          const answer = await appBridge.project.create({ ...request, pipelineKind, projectType });
          const project = dataOf(answer, 'Failed to create project');
          await reloadProjects();
          return project;
        },
        async deleteProject({ id, slug }, permanent) {
          const answer = await appBridge.project.delete({ id, projectId: slug, permanent });
          const { warning } = dataOf(answer, 'Failed to delete project');
          if (warning)
            useToastStore.getState().addToast({ message: warning, tone: 'warning', duration: 8000 });
          // It went with the project. What that could not delete may wait behind a long clean-up, and nobody for it.
          appBridge.memory
            .deleteProject({ projectId: id })
            .then((answer) => dataOf(answer, 'Failed to delete project memory'))
            .catch((error) => console.error('[AppShell] Failed to delete project memory:', error));
          const wasOpen = get().activeProject?.id === id;
          if (wasOpen) set({ ...NO_PROJECT, isListAwaited: true });
          set(({ projectList }) => ({ projectList: projectList.filter((project) => project.id !== id) }));
          await reloadProjects();
          return wasOpen;
        },
        async uploadProjectAsset(projectId, file, fileName, episodeId) {
          // A film may be larger than a page can hold: what lies on the disk is copied there.
          const sourcePath = appBridge.file.getPathForFile(file);
          const content = sourcePath ? { sourcePath } : { data: new Uint8Array(await file.arrayBuffer()) };
          return dataOf(
            await appBridge.asset.upload({ projectId, fileName, episodeId, ...content }),
            `Failed to upload ${fileName}`,
          );
        },

        async openProject(projectId) {
          const begun = Date.now();
          const answer = await appBridge.project.open({ projectId });
          const migrationError = answer.success ? undefined : await readMigrationError(projectId, begun);
          if (migrationError) throw new Error(migrationError);
          const { migrationWarning, ...opened } = dataOf(answer, `Failed to open project: ${projectId}`);
          // The project opens all the same, with its film as an older version left it.
          if (migrationWarning)
            useToastStore.getState().addToast({ message: migrationWarning, tone: 'warning', duration: 8000 });
          const visualSpec = await readVisualSpec(projectId);
          const project = withFirstEpisode(opened);
          // What was opened in another project is no file of this one.
          if (get().activeProject?.id !== project.id)
            set({ openedFile: null, editingStage: null, chatStageContext: null });
          set({ activeProject: project, visualSpec, rightPanelMode: 'chat' });
          return project;
        },
        async readProjectAgain(projectId) {
          const answer = await appBridge.project.read({ projectId });
          const { activeProject } = get();
          // One that is being changed from here is newer than what was read meanwhile.
          if (!answer.success || activeProject?.id !== projectId) return;
          const isOutrun = (answer.data.updatedAt ?? '') < (activeProject.updatedAt ?? '');
          const project = withFirstEpisode(answer.data);
          if (!isOutrun && JSON.stringify(project) !== JSON.stringify(activeProject)) replaceProject(project);
        },
        closeProject() {
          if (!get().activeProject) return set(NO_PROJECT);
          // The work on it has changed its place in the list.
          set({ ...NO_PROJECT, isListAwaited: true });
          void reloadProjects();
        },
        async renameProject(id, projectId, topic) {
          const answer = await appBridge.project.update({ id, projectId, updates: { topic } });
          if (!answer.success) throw new Error(answer.error || 'Failed to rename project');
          const renamed = (await reloadProjects()).find((project) => project.id === id);
          if (renamed && get().activeProject?.id === id) set({ activeProject: renamed });
        },
        async setProjectChatModel(projectId, modelId) {
          const chatModel = modelId.trim();
          if (chatModel) await updateProject(projectId, { chatModel }, 'Failed to update project chat model');
        },
        setProjectEditingBackend: (projectId, backendId) =>
          updateProject(
            projectId,
            { editingBackend: { default: backendId } },
            'Failed to update project editing backend',
          ),
        setProjectType: (projectId, projectType) =>
          updateProject(projectId, { projectType }, 'Failed to update project type'),
        setProjectAutoApprove: (projectId, autoApprove) =>
          updateProject(projectId, { autoApprove }, 'Failed to update project auto-approve setting'),
        async setActiveEpisodeId(projectId, activeEpisodeId) {
          const { activeProject } = get();
          if (!activeProject || !isSeriesWorkspace(activeProject)) return;
          await updateProject(projectId, { activeEpisodeId }, 'Failed to update active episode');
        },

        async addEpisode(projectId, title, logline) {
          requireSeries(projectId);
          return takeEpisode(
            await appBridge.series.addEpisode({ projectId, title, logline }),
            'addEpisodeFailed',
          );
        },
        async renameEpisode(projectId, episodeId, title) {
          requireSeries(projectId);
          return takeEpisode(
            await appBridge.series.renameEpisode({ projectId, episodeId, title }),
            'renameEpisodeFailed',
          );
        },

        async extractSubtitlesFromMedia(path) {
          const settings = dataOf(await appBridge.settings.get(), 'Failed to load settings');
          if (!settings.localAsr?.enabled) {
            throw new Error('Local ASR is not enabled. Please enable it in Settings.');
          }
          return appBridge.asr.transcribe({
            audioPath: path,
            modelPath: settings.localAsr.modelPath,
            language: 'auto',
          });
        },
      };
    },
    {
      name: 'tessaloom-projects',
      storage: keptFieldsStorage(),
      partialize: (state) => ({
        ...Object.fromEntries(KEPT_FACTS.map((fact) => [fact, state[fact]])),
        ...chosenPanels(state),
      }),
    },
  ),
);

/**
 * What has kept a project's old composition from being brought up to date since then: it tells more than that the
 * project does not open. An older failure is not the reason: such a project may have opened all the same.
 */
async function readMigrationError(projectId: string, since: number): Promise<string | undefined> {
  const answer = await appBridge.project.getMigrationStatus({ projectId }).catch(() => undefined);
  if (!answer?.success) return answer?.error;
  if (!answer.data) return undefined;
  const entries = 'scopes' in answer.data ? Object.values(answer.data.scopes) : [answer.data];
  return entries.find(({ status, completedAt }) => status === 'failed' && !(Date.parse(completedAt) < since))
    ?.error;
}

/** A series without a current episode shows its first; nothing is saved until the user chooses one. */
function withFirstEpisode(project: ProjectRecord): ProjectRecord {
  if (!isSeriesProject(project) || project.activeEpisodeId) return project;
  return { ...project, activeEpisodeId: project.episodes?.[0]?.id };
}
