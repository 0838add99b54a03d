import { textOf } from '../../../common/json';
import type { RequestContext } from '../../../platform/agents';
import { siteOf } from '../../../platform/browser-control/server/sites';
import { allowSite, readAllowedSites } from './allowedSites';

/** What agents may do in the user's browser, where he is signed in: he is asked for each site, and for each article. */
export async function asksForBrowser(tool: string, input: object, run: RequestContext): Promise<boolean> {
  if (tool === 'publish_article') return true;
  const site = siteToOpen(tool, input);
  return site !== undefined && !(await readAllowedSites(projectOf(run))).includes(site);
}

/**
 * An agent's call as the browser's server gets it: for the agents' own tab, whatever the model says, and for allowed
 * sites only. A site that is to be opened is one of them by now.
 */
export async function withAgentsTab(tool: string, input: object, run: RequestContext): Promise<object> {
  const site = siteToOpen(tool, input);
  if (site) await allowSite(projectOf(run), site);
  const call = { ...input, tab: 'agents', sites: await readAllowedSites(projectOf(run)) };
  if (tool !== 'publish_article' || !('article' in input)) return call;
  // Nobody waits for the reader of Markdown when the studio starts.
  const { withOwnPictures } = await import('./withOwnPictures');
  const work = { projectId: projectOf(run), episodeId: run.text('episodeId') };
  return { ...call, article: await withOwnPictures(input.article, work) };
}

/** Of the tools only one names a site. An address that is none leads nowhere. */
function siteToOpen(tool: string, input: object): string | undefined {
  return tool === 'navigate' && 'url' in input ? siteOf(textOf(input.url) ?? '') : undefined;
}

function projectOf(run: RequestContext): string {
  return run.text('projectId') ?? '';
}
