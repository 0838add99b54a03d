import type { Database } from '../../../platform/database';
import { deleteTalkPictures, talkPicturesIn } from '../../projects';

/** Does `work`, which takes messages of a project away, and deletes the pictures that no other message shows. */
export async function withTheirPictures<T>(
  database: Database,
  projectId: string,
  work: () => T | Promise<T>,
): Promise<T> {
  const forgetPictures = notePictures(database, projectId);
  const result = await work();
  await forgetPictures();
  return result;
}

/** The same for work that cannot wait: called before it, this answers what is to be called after it. */
export function notePictures(database: Database, projectId: string): () => Promise<void> {
  const gone = picturesOf(database, projectId);
  return () =>
    deleteTalkPictures(projectId, { shown: picturesOf(database, projectId), gone }).catch((error) =>
      console.warn('[chat] The pictures of a talk were not deleted:', error),
    );
}

function picturesOf(database: Database, projectId: string): Set<string> {
  const { rows } = database.execute<{ parts: string }>({
    sql: `SELECT m.parts_json AS parts FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
          WHERE s.project_id = ? AND m.parts_json LIKE '%"pictures":%'`,
    args: [projectId],
  });
  return new Set(rows.flatMap(({ parts }) => talkPicturesIn(parts)));
}
