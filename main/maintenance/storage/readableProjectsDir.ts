import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { messageOf } from '../../../common/errors';
import { getProjectsDir } from '../../folders';
import { translateMain } from '../../requests';

/** The projects folder. Fails in words for the user: it may lie on a disk that is away. */
export async function readableProjectsDir(): Promise<string> {
  const folder = getProjectsDir();
  await access(folder, constants.R_OK).catch((error) => {
    throw new Error(translateMain('projects.folderMissing', { folder, message: messageOf(error) }));
  });
  return folder;
}
