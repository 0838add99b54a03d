/*
 * Keeps the projects, threads and messages that the memory page shows, and deletes them on
 * request. Two ways lead to a talk: through an opened project, or through the list of all threads.
 * Each has its own selected id, but both fill the same `messages`. Deletions first ask the bridge
 * and leave the state alone if that fails; afterwards the lists are read again or emptied. Sets
 * and maps are replaced and not changed in place, so that subscribers see a new value.
 */
import type { ChatSessionEntry, MemoryThreadEntry, StageThreadEntry, ThreadMessage } from '../../../bridge';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';
import { type MemorySlice, tellFailure } from './slice';
import type { MemoryStore } from './useMemoryStore';

export interface ThreadArea {
  /** Of all projects that are not gone. */
  projectIds: string[];
  /** Until the list was read, nobody can say of a project that it is gone. */
  areProjectIdsKnown: boolean;
  loading: boolean;
  /** Of the project ids, or of the list of all threads. */
  error: string | null;
  expandedProjects: ReadonlySet<string>;
  /**
   * By project id. A project has no entry until `loadProject` has succeeded for it.
   */
  threads: ReadonlyMap<string, MemoryThreadEntry[]>;
  sessions: ReadonlyMap<string, ChatSessionEntry[]>;
  selectedThreadId: string | null;
  /**
   * Those of the talk opened last, whichever list it was opened from. `loadMessages` compares this
   * array by identity, so other code must not copy it without need.
   */
  messages: ThreadMessage[];
  messagesLoading: boolean;
  messagesError: string | null;
  /** All threads of all projects, newest first. */
  sessionThreads: StageThreadEntry[];
  sessionThreadsLoading: boolean;
  selectedSessionThreadId: string | null;
  /**
   * A copy of `messagesLoading` for the view of all threads; `loadMessages` sets both.
   */
  sessionMessagesLoading: boolean;
  sessionMessagesError: string | null;
  threadSearchQuery: string;
  threadSortBy: 'date' | 'count';

  loadAll(): Promise<void>;
  loadProject(projectId: string): Promise<void>;
  toggleProject(projectId: string): void;
  deleteThread(threadId: string, projectId: string): Promise<void>;
  deleteSession(projectId: string, stageId: string): Promise<void>;
  /** Deletes what is remembered of a project that is gone. Answers why that failed, if it did. */
  deleteProject(projectId: string): Promise<string | undefined>;
  clearAll(confirmToken: string): Promise<void>;
  selectThread(threadId: string | null): void;
  loadMessages(threadId: string): Promise<void>;
  loadSessionThreads(): Promise<void>;
  selectSessionThread(threadId: string): void;
  setThreadSearch(text: string): void;
  setThreadSort(order: 'date' | 'count'): void;
}

/**
 * Empties the talk for both views. Setting it also ends a `loadMessages` that is still fetching
 * parts, because the array in the store is then no longer its own. The array is shared by every
 * use, so it must not be pushed to.
 */
const NO_MESSAGES = { messages: [], messagesError: null, sessionMessagesError: null };

/**
 * Answers a new map and leaves the given one as it was; a key that is not there gives an equal
 * copy.
 */
function without<Value>(map: ReadonlyMap<string, Value>, key: string): ReadonlyMap<string, Value> {
  return new Map([...map].filter(([other]) => other !== key));
}

export const threadArea: MemorySlice<ThreadArea> = (set, get) => ({
  projectIds: [],
  areProjectIdsKnown: false,
  loading: false,
  error: null,
  expandedProjects: new Set(),
  threads: new Map(),
  sessions: new Map(),
  selectedThreadId: null,
  messages: [],
  messagesLoading: false,
  messagesError: null,
  sessionThreads: [],
  sessionThreadsLoading: false,
  selectedSessionThreadId: null,
  sessionMessagesLoading: false,
  sessionMessagesError: null,
  threadSearchQuery: '',
  threadSortBy: 'date',

  async loadAll() {
    set({ loading: true, error: null });
    try {
      const projectIds = dataOf(await appBridge.memory.listProjectIds(), 'Failed to load project IDs');
      set({ projectIds, areProjectIdsKnown: true, loading: false });
    } catch (failure) {
      const error = tellFailure(failure, 'Failed to load memory data');
      // The ids read earlier stay in `projectIds`, so whoever judges a project gone must look at
      // `areProjectIdsKnown` first.
      set({ error, areProjectIdsKnown: false, loading: false });
    }
  },
  async loadProject(projectId) {
    try {
      const [threads, sessions] = await Promise.all([
        appBridge.memory.listThreads({ projectId }),
        appBridge.memory.listSessions({ projectId }),
      ]);
      // Both answers are unpacked before anything is set: if one was refused, neither list is
      // replaced.
      const theirThreads = dataOf(threads, 'Failed to load threads');
      const theirSessions = dataOf(sessions, 'Failed to load sessions');
      // Builds on the state of this moment, not on one read before the wait. Two projects opened
      // shortly after each other would otherwise drop each other's entries.
      set((state) => ({
        threads: new Map(state.threads).set(projectId, theirThreads),
        sessions: new Map(state.sessions).set(projectId, theirSessions),
      }));
    } catch (failure) {
      tellFailure(failure, 'Failed to load project memory');
    }
  },
  toggleProject(projectId) {
    const expandedProjects = new Set(get().expandedProjects);
    // `delete` tells whether the id was there, so one call both closes an open project and finds
    // out that it was closed.
    const wasOpen = expandedProjects.delete(projectId);
    if (!wasOpen) expandedProjects.add(projectId);
    set({ expandedProjects });
    // Reads the project anew at each opening, even when its lists are already in the maps.
    if (!wasOpen) void get().loadProject(projectId);
  },
  async deleteThread(threadId, projectId) {
    try {
      dataOf(await appBridge.memory.deleteThread({ threadId }), 'Failed to delete thread');
    } catch (failure) {
      tellFailure(failure, 'Failed to delete thread');
      return;
    }
    await get().loadProject(projectId);
    await get().loadAll();
    await get().loadSessionThreads();
    // Looked up after the waits, since another thread may have been selected meanwhile, and that
    // one must stay open.
    if (get().selectedThreadId === threadId) set({ selectedThreadId: null, ...NO_MESSAGES });
  },
  async deleteSession(projectId, stageId) {
    try {
      dataOf(await appBridge.memory.deleteSession({ projectId, stageId }), 'Failed to delete session');
    } catch (failure) {
      tellFailure(failure, 'Failed to delete session');
      return;
    }
    await get().loadProject(projectId);
    await get().loadAll();
    await get().loadSessionThreads();
  },
  async deleteProject(projectId) {
    try {
      dataOf(await appBridge.memory.deleteProject({ projectId }), 'Failed to delete project memory');
    } catch (failure) {
      // The reason goes to the caller and not into `error`, which belongs to the lists.
      return tellFailure(failure, 'Failed to delete project memory');
    }
    // `loadAll` renews just the ids, so the entries of the deleted project have to be taken out by
    // hand.
    set(({ threads, sessions }) => ({
      threads: without(threads, projectId),
      sessions: without(sessions, projectId),
    }));
    get().renewFigures();
    await get().loadAll();
    await get().loadSessionThreads();
    const { sessionThreads, selectedSessionThreadId } = get();
    // Needs the list that was read just before: the open talk is closed if its thread went with
    // the project.
    if (selectedSessionThreadId && !sessionThreads.some(({ id }) => id === selectedSessionThreadId)) {
      set({ selectedSessionThreadId: null, ...NO_MESSAGES });
    }
    return undefined;
  },
  async clearAll(confirmToken) {
    try {
      dataOf(await appBridge.memory.clearAll({ confirmToken }), 'Failed to clear all memory');
    } catch (failure) {
      tellFailure(failure, 'Failed to clear all memory');
      return;
    }
    // Emptied at once, before the ids are read again, so that nothing deleted is shown during the
    // wait.
    set({
      projectIds: [],
      expandedProjects: new Set(),
      threads: new Map(),
      sessions: new Map(),
      sessionThreads: [],
    });
    await get().loadAll();
  },

  selectThread(threadId) {
    // The old talk goes before the new one is asked for, or it would stand under the new
    // selection. Null closes the talk and loads nothing.
    set({ selectedThreadId: threadId, ...NO_MESSAGES });
    if (threadId) void get().loadMessages(threadId);
  },
  async loadMessages(threadId) {
    set({ sessionMessagesLoading: true, sessionMessagesError: null });
    await loadInto<MemoryStore, ThreadMessage[]>(
      set,
      { loading: 'messagesLoading', error: 'messagesError' },
      appBridge.memory.getMessages({ threadId, offset: 0 }),
      'Failed to load messages',
      (messages) => ({ messages }),
    );
    // Mirrors what `loadInto` left, so the view of all threads tells the same as the view by
    // project.
    const { messagesLoading, messagesError } = get();
    set({ sessionMessagesLoading: messagesLoading, sessionMessagesError: messagesError });

    // A long talk comes in parts: the first of them can be read at once.
    let { messages } = get();
    // Stops at once if the talk is empty or the store holds the messages of another thread. The
    // offset is the number of messages held: with parts of two, a talk of three is asked for at 0,
    // 2 and 3, and the empty third answer ends it.
    while (messages[0]?.threadId === threadId) {
      const ask = { threadId, offset: messages.length };
      // A later part that fails ends the loading quietly; the parts already shown stay.
      const more = await appBridge.memory.getMessages(ask).catch(() => undefined);
      // Another talk was opened meanwhile, or this one again.
      if (get().messages !== messages || !more?.success || more.data.length === 0) return;
      // The new array is kept in `messages` as well as in the store, so the identity check of the
      // next round holds.
      messages = [...messages, ...more.data];
      set({ messages });
    }
  },
  async loadSessionThreads() {
    // The flag is set below before the first wait, so a second call finds it and returns without
    // waiting for the list.
    if (get().sessionThreadsLoading) return;
    set({ sessionThreadsLoading: true, error: null });
    try {
      const sessionThreads = dataOf(await appBridge.memory.listAllThreads(), 'Failed to load threads');
      set({ sessionThreads, sessionThreadsLoading: false });
    } catch (failure) {
      const error = tellFailure(failure, 'Failed to load threads');
      // Unlike the project ids, the old list does not stay after a failure.
      set({ sessionThreads: [], error, sessionThreadsLoading: false });
    }
  },
  selectSessionThread(threadId) {
    set({ selectedSessionThreadId: threadId, ...NO_MESSAGES });
    void get().loadMessages(threadId);
  },
  setThreadSearch: (threadSearchQuery) => set({ threadSearchQuery }),
  setThreadSort: (threadSortBy) => set({ threadSortBy }),
});
