/*
 * Estimates the tokens of a request by building the texts that a run would begin with and counting
 * them by category. An estimate is answered from a short-lived cache or worked out anew: memory is
 * asked first, since it supplies both the token counter and the size of the stored conversation,
 * then the texts are gathered and summed. Descriptions of the orchestrator's tools have a cache of
 * their own that does not expire.
 */
import {
  CONTEXT_CATEGORIES,
  type ContextCategory,
  type ContextUsageEstimate,
  type ContextUsageRequest,
} from '../../../common/chat';
import {
  type Agent,
  estimateTokens,
  type Memory,
  RequestContext,
  type ToolMap,
} from '../../../platform/agents';
import { buildProjectContextPrompt, getProjectContextFields } from '../../instructions';
import { describePersona } from '../../personas';
import { getProjectDir, readNormalizedProject, readVisualSpec } from '../../projects';
import { buildResumePrompt } from '../supervisor/buildResumePrompt';
import { buildMentionedAgentsHint, SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT } from '../supervisor/promptSections';
import { resolveMemoryThread } from '../supervisor/resolveMemoryThread';
import { isSupplementalBrowserResearchRequest } from '../supervisor/runIntent';
import type { SupervisorServices } from '../supervisor/types';
import { describeDelegations, describeTools } from './describeTools';

/** What the orchestrator's models take at least. */
const CONTEXT_WINDOW_TOKENS = 200_000;
/**
 * Counted from the moment an estimate is begun, not from when it is ready.
 */
const CONTEXT_ESTIMATE_CACHE_MS = 30_000;

export interface ContextUsageServices
  extends Pick<
    SupervisorServices,
    'getOrchestrator' | 'database' | 'describeToolServers' | 'describeActiveSkills'
  > {
  memory: Pick<Memory, 'engine'>;
  /** Tools of connected tool servers. */
  getToolServerTools?(): Promise<ToolMap>;
}

/** Tells how full the model's window would be if a draft were sent now, while the user types it. */
export class ContextUsageEstimator {
  /** By request; one that is still worked out counts as well. */
  private readonly estimates = new Map<string, { at: number; value: Promise<ContextUsageEstimate> }>();
  /** By the names of the orchestrator's tools, which differ by project: building their schemas is the dearest part. */
  private readonly definitions = new Map<string, Record<'toolDefinitions' | 'subagentDefinitions', string>>();

  constructor(
    private readonly services: ContextUsageServices,
    private readonly now = Date.now,
  ) {}

  estimate(request: ContextUsageRequest): Promise<ContextUsageEstimate> {
    const { projectId, stageId, draft = '', activeSkillIds = [] } = request;
    const { attachmentSummaries = [], mentionedAgentIds = [] } = request;
    // Defaults are filled in first, so a missing draft and an empty one share an entry. The order
    // of ids counts: a, b and b, a are two requests. Changes in the project itself are not part of
    // the key and show once the entry has run out.
    const key = JSON.stringify([
      projectId,
      stageId,
      draft,
      activeSkillIds,
      attachmentSummaries,
      mentionedAgentIds,
    ]);
    const known = this.estimates.get(key);
    // An estimate 29,999 ms old still serves; at 30,000 it is worked out again. Callers that ask
    // while it is under way get the same promise.
    if (known && this.now() - known.at < CONTEXT_ESTIMATE_CACHE_MS) return known.value;
    // Each letter typed makes a new key, so old entries are swept whenever a new one is needed;
    // otherwise the map would grow with the typing. A Map allows deletion while it is being
    // walked.
    for (const [old, { at }] of this.estimates) {
      if (this.now() - at >= CONTEXT_ESTIMATE_CACHE_MS) this.estimates.delete(old);
    }
    const value = this.compute(request);
    const entry = { at: this.now(), value };
    this.estimates.set(key, entry);
    // A failure is not kept, so the next request tries again; the caller still gets the rejection
    // through the returned promise. The comparison spares a newer entry that has taken the same
    // key since.
    value.catch(() => this.estimates.get(key) === entry && this.estimates.delete(key));
    return value;
  }

  private async compute(request: ContextUsageRequest): Promise<ContextUsageEstimate> {
    const { pendingTokens, countString, omApiAvailable } = await this.readMemory(request);
    const texts = await this.buildContextParts(request);
    // The stored messages are not among the texts, so their tokens are added here, to the
    // conversation alone.
    const breakdown = CONTEXT_CATEGORIES.map((category) => ({
      category,
      tokens: countString(texts[category]) + (category === 'conversation' ? pendingTokens : 0),
    }));
    const totalTokens = breakdown.reduce((sum, { tokens }) => sum + tokens, 0);
    // The percentage stops at 100, the total does not: 50,000 tokens give 25 percent, 250,000 give
    // 100 with the total unchanged.
    return {
      limitTokens: CONTEXT_WINDOW_TOKENS,
      totalTokens,
      percentFull: Math.min(100, Math.round((totalTokens / CONTEXT_WINDOW_TOKENS) * 100)),
      breakdown,
      estimatedAt: new Date(this.now()).toISOString(),
      omApiAvailable,
    };
  }

  /** The thread that a run would continue. */
  private async readMemory({ projectId, stageId }: ContextUsageRequest) {
    // Whatever fails in here, the whole answer falls back: nothing pending, the rough counter, and
    // a flag that tells the window so. The estimate then leaves out the stored conversation.
    try {
      const { status, countString } = this.services.memory.engine();
      const threadId = resolveMemoryThread(this.services.database, projectId, stageId);
      const { pendingTokens } = await status({ threadId, resourceId: projectId });
      return { pendingTokens, countString, omApiAvailable: true };
    } catch {
      return { pendingTokens: 0, countString: estimateTokens, omApiAvailable: false };
    }
  }

  /** The texts that a run would begin with, by category. */
  private async buildContextParts(request: ContextUsageRequest): Promise<Record<ContextCategory, string>> {
    const { projectId, activeSkillIds = [], mentionedAgentIds, attachmentSummaries = [] } = request;
    const { services } = this;
    const project = await readNormalizedProject(projectId);
    // Attachments count by name, not by content: a draft "Hi" with a.png gives two lines. A blank
    // draft without attachments gives an empty string, for which no resume text is built.
    const message = [request.draft?.trim(), ...attachmentSummaries.map(({ name }) => name)]
      .filter(Boolean)
      .join('\n');
    const resume = message ? await buildResumePrompt(projectId, message).catch(() => undefined) : undefined;
    const agent = services.getOrchestrator();
    const serverTools = (await services.getToolServerTools?.()) ?? {};
    // The return type asks for a text in every category, so a new category has to be filled here
    // as well.
    return {
      ...(await this.describeOrchestrator(agent, projectId)),
      systemPrompt: join(
        await resolve(agent.config.instructions, projectId),
        buildProjectContextPrompt({
          ...getProjectContextFields(project),
          projectId,
          projectRootDir: getProjectDir(projectId),
          visualSpec: await readVisualSpec(projectId).catch(() => undefined),
          personaContext: describePersona(),
          autoApprove: project.autoApprove === true,
        }),
      ),
      rules: join(
        buildMentionedAgentsHint(mentionedAgentIds),
        isSupplementalBrowserResearchRequest(message) && SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT,
        await services.describeToolServers?.(),
      ),
      skills: join(activeSkillIds.length > 0 && (await services.describeActiveSkills?.(activeSkillIds))),
      mcpTools: describeTools(serverTools),
      conversation: join(resume?.text, message),
    };
  }

  private async describeOrchestrator({ config }: Agent, projectId: string) {
    const tools: ToolMap = config.tools ? await resolve(config.tools, projectId) : {};
    // The names alone are the key, and the first description found for them is kept. Two projects
    // with the same tools in the same order share it.
    const names = Object.keys(tools).join(' ');
    const known = this.definitions.get(names) ?? {
      toolDefinitions: describeTools(tools),
      subagentDefinitions: describeDelegations(Object.keys(config.subAgents ?? {})),
    };
    this.definitions.set(names, known);
    return known;
  }
}

/**
 * A setting of the agent is either the value itself or a function that works it out from the
 * request context.
 */
type Given<T> = T | ((a: { requestContext: RequestContext }) => T | Promise<T>);

async function resolve<T extends string | ToolMap>(given: Given<T>, projectId = ''): Promise<T> {
  if (typeof given !== 'function') return given;
  return given({ requestContext: new RequestContext([['projectId', projectId]]) });
}

/**
 * Drops false, undefined and empty texts, so that optional sections can be written as a condition
 * and leave no blank lines behind.
 */
function join(...texts: (string | false | undefined)[]): string {
  return texts.filter(Boolean).join('\n\n');
}
