import { addMissingColumn, type Database } from '../../platform/database';

/** The tables of chats, of delegated steps and of where projects lie. Other subsystems, and the agent framework, make their own in the same file. */
const TABLES = `
CREATE TABLE IF NOT EXISTS chat_sessions (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL,
  stage_id TEXT NOT NULL,
  thread_id TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  is_compacted INTEGER NOT NULL DEFAULT 0,
  UNIQUE(project_id, stage_id)
);

CREATE TABLE IF NOT EXISTS chat_messages (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES chat_sessions(id) ON DELETE CASCADE,
  role TEXT NOT NULL,
  content TEXT NOT NULL DEFAULT '',
  parts_json TEXT,
  timestamp TEXT NOT NULL,
  tool_calls_json TEXT,
  stage TEXT,
  active_skills_json TEXT,
  is_interrupted INTEGER NOT NULL DEFAULT 0,
  reasoning_content TEXT,
  workflow_run_id TEXT,
  workflow_step_id TEXT,
  workflow_agent_id TEXT,
  sort_order INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_chat_messages_session ON chat_messages (session_id, sort_order);
CREATE INDEX IF NOT EXISTS idx_chat_messages_workflow ON chat_messages (workflow_run_id);

CREATE TABLE IF NOT EXISTS supervisor_run_steps (
  id TEXT PRIMARY KEY,
  run_id TEXT NOT NULL,
  project_id TEXT NOT NULL,
  agent_id TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'running',
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  completed_at TEXT,
  error TEXT,
  proof_json TEXT
);
CREATE INDEX IF NOT EXISTS idx_supervisor_steps_run ON supervisor_run_steps (run_id, agent_id);
CREATE INDEX IF NOT EXISTS idx_supervisor_steps_project ON supervisor_run_steps (project_id);

CREATE TABLE IF NOT EXISTS project_folders (
  project_id TEXT PRIMARY KEY,
  folder TEXT NOT NULL
);
`;

export function initChatSchema(database: Database): void {
  database.script(TABLES);
  addMissingColumn(database, 'supervisor_run_steps', 'proof_json', 'TEXT');
  addMissingColumn(database, 'chat_messages', 'episode_id', 'TEXT');
  addMissingColumn(database, 'chat_messages', 'question_id', 'TEXT');
  closeStaleSteps(database);
}

/** A step cannot still run once it has an end; such rows are left by a crash between two writes of older versions. */
function closeStaleSteps(database: Database): void {
  try {
    database.execute(
      `UPDATE supervisor_run_steps SET status = 'error', error = 'invalid_running_terminal_state'
       WHERE status = 'running' AND completed_at IS NOT NULL`,
    );
  } catch (error) {
    console.warn('[memory] Failed to close stale run steps:', error);
  }
}
