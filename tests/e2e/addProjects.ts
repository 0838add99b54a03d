import type { AppBridge } from '../../bridge';
import type { TestWindow } from '../../platform/desktop/testing';

/** That of the page. */
declare const appBridge: AppBridge;

/** Adds plain projects without the way through the wizard, and shows them; answers their ids. */
export async function addProjects(window: TestWindow, ...topics: string[]): Promise<string[]> {
  const ids: string[] = [];
  for (const wanted of topics) {
    const made = await window.evaluate((topic) => appBridge.project.create({ topic }), wanted);
    if (!made.success) throw new Error(made.error);
    ids.push(made.data.id);
  }
  await window.page.reload();
  return ids;
}
