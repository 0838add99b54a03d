// Names that other code compares, stores or queries by. No imports, so that workers and windows can use them too.

/** Tables of the agent framework in `memory.db`. */
export const AGENT_TABLES = {
  threads: 'agent_threads',
  messages: 'agent_messages',
  observations: 'agent_observations',
  snapshots: 'agent_snapshots',
  spans: 'agent_spans',
} as const;

/** Index over workflow name and resource, by which suspended runs of a project are found. */
export const SNAPSHOT_INDEX = 'idx_wf_snapshot_name_resource';

/** Every workspace file tool begins with this. */
export const WORKSPACE_TOOL_PREFIX = 'workspace_';

export const WORKSPACE_TOOL_IDS = {
  readFile: 'workspace_read_file',
  writeFile: 'workspace_write_file',
  editFile: 'workspace_edit_file',
  listFiles: 'workspace_list_files',
  fileStat: 'workspace_file_stat',
  grep: 'workspace_grep',
  mkdir: 'workspace_mkdir',
  delete: 'workspace_delete',
} as const;

export const SKILL_TOOL_IDS = { search: 'search_skills', load: 'load_skill', read: 'skill_read' } as const;

/** A sub-agent under key K is the tool "agent-K". */
export const DELEGATION_TOOL_PREFIX = 'agent-';

/** Keys of the request context that name the memory of a run that is given no memory option. */
export const THREAD_ID_KEY = 'agents.threadId';
export const RESOURCE_ID_KEY = 'agents.resourceId';

/** Workflow name under which waiting agent runs are stored. */
export const AGENT_LOOP_WORKFLOW = 'agent-loop';

/**
 * Members of a waiting call's `suspendPayload`: the id of the outer agent, and its stream state, whose
 * `messageList.memoryInfo` holds `threadId` and `resourceId`.
 */
export const SNAPSHOT_AGENT_KEY = '__agentId';
export const SNAPSHOT_STREAM_KEY = '__streamState';
