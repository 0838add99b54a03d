import { readProjectById } from '../../projects';

/** Whether the project answers all questions itself. Any doubt means no. */
export async function readProjectAutoApprove(projectId: string): Promise<boolean> {
  return (await readProjectById(projectId))?.autoApprove === true;
}
