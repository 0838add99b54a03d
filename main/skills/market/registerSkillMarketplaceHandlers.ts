/*
 * Connects five channels to the functions that do the work. Those functions simply throw when
 * something goes wrong: `answer` turns that into a failed answer with a text for the user, and
 * ipcOk wraps what succeeds. A channel answers only once this has run.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { checkSkillUpdates } from './checkSkillUpdates';
import { installDefaultSkills } from './installDefaultSkills';
import { installSkill } from './installSkill';
import { listMarketplaceSkills } from './skillRegistry';
import { uninstallSkill } from './uninstallSkill';

/** The market of skills: what is published, and the skills that the user has of it. */
export function registerSkillMarketplaceHandlers(): void {
  const { skills } = IPC_CHANNELS;
  registerIpcHandler(
    skills.marketplace,
    answer('Failed to fetch marketplace', async () => ipcOk({ skills: await listMarketplaceSkills() })),
  );
  registerIpcHandler(
    skills.install,
    answer('Failed to install skill', async (wanted) => ipcOk({ installed: await installSkill(wanted) })),
  );
  registerIpcHandler(
    skills.uninstall,
    answer('Failed to uninstall skill', async ({ skillId }) => {
      await uninstallSkill(skillId);
      // Reached only when uninstallSkill has not thrown, so a refused id is not reported as
      // removed.
      return ipcOk({ removed: true as const });
    }),
  );
  registerIpcHandler(
    skills.checkUpdate,
    answer('Failed to check updates', async () => ipcOk(await checkSkillUpdates())),
  );
  // Here `installed` is a number, the count of all the user's skills; skills.install uses the same
  // name for the document of one skill.
  registerIpcHandler(
    skills.downloadDefaults,
    answer(
      'Failed to download default skills',
      async () => ipcOk({ installed: await installDefaultSkills() }),
      '[skills:downloadDefaults] Failed:',
    ),
  );
}
