import type { Database } from '../../../platform/database';
import { deleteTalkPictures, talkPicturesIn } from '../../projects';

/** Does `work`, which takes messages of a project away, and deletes the pictures that no other message shows. */
export async function withTheirPictures<T>(
  database: Database,
  projectId: string,
  work: () => T | Promise<T>,
): Promise<T> {
  const gone = picturesOf(database, projectId);
  const result = await work();
  const shown = picturesOf(database, projectId);
  await deleteTalkPictures(projectId, { shown, gone }).catch((error) =>
    console.warn('[chat] The pictures of a talk were not deleted:', error),
  );
  return result;
}

function picturesOf(database: Database, projectId: string): Set<string> {
  const { rows } = database.execute<{ parts: string }>({
    sql: `SELECT m.parts_json AS parts FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
          WHERE s.project_id = ? AND m.parts_json LIKE '%"pictures":%'`,
    args: [projectId],
  });
  return new Set(rows.flatMap(({ parts }) => talkPicturesIn(parts)));
}
