/*
 * Exports every stored chat as JSON and puts those not yet recorded for the signed-in user into
 * cloud storage. The SHA-256 of the JSON ties the steps together: it is looked up in chat_uploads,
 * names the stored object and is written to the new row. A chat that fails is noted in the result
 * and the others go on, whereas a missing sign-in or a failed lookup ends the whole call.
 */
import { createHash } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ChatHistoryUpload } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import type { Database, SqlRow } from '../../../platform/database';
import { NoCloudStorage, OssService, supabaseAuthService } from '../../account';
import { hostedFailure } from '../../remote';
import { reportMonitoringError } from '../../shell';

interface ExportFile {
  projectId: string;
  stageId: string;
  fileName: string;
  /**
   * The very bytes that were hashed. They have to be sent unchanged, or the hash would no longer
   * describe them.
   */
  bytes: Buffer;
  hash: string;
}

export interface UploadedFile {
  fileName: string;
  status: 'uploaded' | 'skipped' | 'error';
  error?: string;
}

/** Sends every chat to the signed-in user's storage, but for those that lie there just so. */
export async function uploadChatHistory(
  database: Database,
  storage: Pick<OssService, 'putObject'> = new OssService(),
): Promise<ChatHistoryUpload & { files: UploadedFile[] }> {
  const { loggedIn, user } = await supabaseAuthService.getCurrentSession();
  if (!loggedIn || !user) throw new NoCloudStorage('Sign in to enable chat history upload');
  const account = supabaseAuthService.getClient();
  // All chats are exported before the first upload, because one query asks for all their hashes
  // together.
  const exports = listSessions(database).map((session) => exportSession(database, session));
  const files: UploadedFile[] = [];
  if (exports.length > 0) {
    const { data, error } = await account.read<{ content_hash: string }>('chat_uploads', {
      select: 'content_hash',
      where: [
        ['user_id', 'eq', user.id],
        ['content_hash', 'in', exports.map(({ hash }) => hash)],
      ],
    });
    // Without this answer nobody could tell which chats are already there, so nothing is sent.
    if (error) throw hostedFailure(error);
    const known = new Set((data ?? []).map((row) => row.content_hash));
    // One after the other, so at most one temporary file exists at a time. The session id is part
    // of the bytes, so two chats with the same words still differ in hash.
    for (const file of exports) {
      const { fileName, hash } = file;
      if (known.has(hash)) files.push({ fileName, status: 'skipped' });
      else files.push({ fileName, ...(await upload(file, user.id)) });
    }
  }
  const count = (status: UploadedFile['status']) => files.filter((file) => file.status === status).length;
  return {
    total: files.length,
    uploaded: count('uploaded'),
    skipped: count('skipped'),
    errored: count('error'),
    files,
  };

  async function upload(
    { fileName, bytes, hash, projectId, stageId }: ExportFile,
    userId: string,
  ): Promise<Omit<UploadedFile, 'fileName'>> {
    // A chat that has grown gets a new key beside its older copy. One whose row could not be
    // written goes to the same key next time.
    const ossKey = `tessaloom/chat-history/${userId}/${hash}.json`;
    const path = join(tmpdir(), `tessaloom-chat-${hash}.json`);
    try {
      // Mode 0o600 lets only the owner read the chat while it lies in the temporary folder, which
      // other accounts may share.
      await writeFile(path, bytes, { mode: 0o600 });
      await storage.putObject(path, ossKey);
      // The row comes after the object. The other way round, a failed upload would leave a known
      // hash, and the chat would be skipped from then on.
      const { error } = await account.insert('chat_uploads', {
        user_id: userId,
        file_name: fileName,
        oss_key: ossKey,
        content_hash: hash,
        file_size: bytes.length,
        project_id: projectId,
        stage_id: stageId,
      });
      // Without its row the file would never be found again.
      if (error) throw hostedFailure(error);
      return { status: 'uploaded' };
    } catch (error) {
      // Caught here and turned into a status, so the loop goes on with the next chat.
      console.error('[chat.uploadHistory] OSS upload failed:', error);
      reportMonitoringError(error, { module: 'chat-history-upload', ossKey, fileName });
      return { status: 'error', error: messageOf(error, 'Upload failed') };
    } finally {
      // Runs after success and failure alike. With force, a file that was never written is no
      // error.
      await rm(path, { force: true });
    }
  }
}

function listSessions(database: Database): SqlRow[] {
  return database.execute('SELECT * FROM chat_sessions ORDER BY updated_at DESC').rows;
}

/** Equal chats give equal bytes: a chat is known again by their hash. */
function exportSession(database: Database, session: SqlRow): ExportFile {
  // The fixed order matters for the hash: the same messages in another order would count as a new
  // chat.
  const { rows } = database.execute({
    sql: 'SELECT * FROM chat_messages WHERE session_id = ? ORDER BY sort_order',
    args: [String(session.id)],
  });
  // Any change to these fields, their order or the version gives every chat a new hash, and all of
  // them would be uploaded again.
  const content = {
    version: 2,
    session: {
      id: session.id,
      projectId: session.project_id,
      stageId: session.stage_id,
      threadId: session.thread_id,
      createdAt: session.created_at,
      updatedAt: session.updated_at,
      isCompacted: session.is_compacted === 1,
    },
    messages: rows.map((row) => ({
      id: row.id,
      role: row.role,
      content: row.content ?? '',
      parts: parseColumn(row.parts_json),
      timestamp: row.timestamp,
      toolCalls: parseColumn(row.tool_calls_json),
      stage: row.stage,
      activeSkills: parseColumn(row.active_skills_json),
      isInterrupted: row.is_interrupted === 1,
      reasoningContent: row.reasoning_content,
      workflowRunId: row.workflow_run_id,
      workflowStepId: row.workflow_step_id,
      workflowAgentId: row.workflow_agent_id,
    })),
  };
  const bytes = Buffer.from(JSON.stringify(content));
  const [projectId, stageId] = [String(session.project_id), String(session.stage_id)];
  const hash = createHash('sha256').update(bytes).digest('hex');
  return { projectId, stageId, fileName: `${projectId}_${stageId}.json`, bytes, hash };
}

/** A damaged column goes along as the text it is. */
function parseColumn(json: unknown): unknown {
  // JSON.stringify leaves out undefined, so an empty column does not appear in the export.
  if (json === null || json === undefined) return undefined;
  try {
    return JSON.parse(String(json));
  } catch {
    // '[{', for example, stays that string, and the rest of the chat can still be exported.
    return json;
  }
}
