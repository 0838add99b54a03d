/*
 * Runs the chat services, planning agents and tools against a gateway whose replies a test writes
 * beforehand. Replies wait in a queue per model name and leave it one by one as requests come in;
 * what the main process sends and what the test answers go into one event list, in order. `open`
 * has to come first, because it builds the run service that `say`, `question` and `finish` use.
 * `project` empties the queues and the events, so replies are scripted after it; then `say`
 * enqueues a request and `finish` waits for its end.
 */
import { randomUUID } from 'node:crypto';
import { beforeAll } from 'vitest';
import { z } from 'zod';
import type { Events } from '../bridge';
import type { PendingGate, StageApprovalAnswer } from '../common/chat';
import type { ProjectRecord } from '../common/project';
import { getPlanArtifactSpec } from '../common/storyboard';
import {
  type ChatService,
  createChatServices,
  type OrchestratorRunRequest,
  type ProjectOrchestratorRunService,
} from '../main/chat';
import { setForegroundProject } from '../main/chat/runs/foregroundProject';
import { initChatSchema } from '../main/memory';
import {
  createCommitPlanArtifactTool,
  createPatchZeravuraruTimelineTool,
  createRepairJsonFileTool,
  createWorkspaceReadFileTool,
  createWorkspaceWriteFileTool,
  createWriteCanvasJsonTool,
  TOOL_IDS,
} from '../main/tools';
import { type Agent, defineTool } from '../platform/agents';
import { type Studio, startGateway, startStudio, until } from '../platform/agents/testing/studio';
import type { ChatReply } from './doubles/gateway';
import { makeProject, putFile, useFreshHome } from './projects';

// The orchestrator with its planning agents, run queue, chats and memory; only the models are played.

const long = '这一段写得足够长，才能算作完整的正文。'.repeat(30);

/** Files that pass their checks in an advertisement's project. */
export const PLAN_TEXTS = {
  researcher: `# 调研\n\n## 核心结论\n\n${long}`,
  viralWriter: `# 脚本\n\n## Slogan\n\n${long}`,
  storyboardMaster: `# 分镜\n\n| Shot ID | Scene |\n|---|---|\n| 1 | 厨房 |\n\n${long}`,
  promptMaster: `# 资产提示词\n\n### Shot 1 — aiImage\n- shotId: 1\n- prompt: "a kitchen"\n\n${long}`,
} as const;

const SHOT = {
  ...{ id: 'S01', shotNumber: 1, scene: '厨房', shotType: 'A-roll', description: '', dialogue: '' },
  ...{ cameraMovement: '', duration: 2, customFields: {} },
};

/**
 * Used both by `buildsCanvas` and by `planned`, so a canvas that the agent writes has the same
 * nodes as one that was there before.
 */
export const CANVAS_NODES = [
  { id: 'a', type: 'aiText', data: { prompt: '开场白' }, position: { x: 0, y: 0 } },
  { id: 'board', type: 'storyboard', data: { shots: [SHOT] }, position: { x: 400, y: 0 } },
];

/** What the windows are told, and what a window answers to it. */
type Event = { from: 'main' | 'window'; channel: string; payload: unknown };

/**
 * Keyed by the kind of a pending gate: `answer` looks up here which channel a window would have
 * used.
 */
const ANSWER_CHANNELS = {
  tool: 'chat:toolApprovalResponse',
  supervisor_suspend: 'chat:supervisorSuspendResponse',
  stage: 'chat:stageApprovalResponse',
};

/** A tool call of the orchestrator that hands work to an agent. */
export const delegate = (key: string, prompt = '请完成这一步。') => ({
  name: `agent-${key}`,
  arguments: { prompt },
});

export class OrchestratorStudio {
  /** Everything the windows were told. */
  events: Event[] = [];
  /** What each model still has to say in this project. */
  private replies = new Map<string, ChatReply[]>();
  /**
   * Set by `open`, not by the constructor, and replaced at each restart. Read them from the studio
   * each time: a reference kept across a restart belongs to the earlier services.
   */
  runs!: ProjectOrchestratorRunService;
  chat!: ChatService;

  constructor(
    readonly gateway: ReturnType<typeof startGateway>,
    readonly studio: Studio,
  ) {
    // The queue is looked up when a request arrives, so replies can still be added while a run is
    // going. A model with nothing left says a plain sentence without a tool call, which lets its
    // turn end: with two replies queued, the third request gets that sentence.
    gateway.chat.replyAlways({}, ({ model }) => this.replies.get(model)?.shift() ?? { text: '好的。' });
  }

  /** As the program does at its start, or at its next one. */
  async open(): Promise<void> {
    const { studio } = this;
    const { database, memory } = studio;
    initChatSchema(database);
    // The copy keeps the payload as it was when sent, even if the sender changes the object
    // afterwards.
    const send = <C extends keyof Events>(channel: C, payload: Events[C]) =>
      void this.events.push({ from: 'main', channel, payload: structuredClone(payload) });
    const orchestrator = this.createAgents();
    studio.start({ agents: [orchestrator] });
    // The chat services get the very orchestrator that the studio was started with. Asked for
    // another agent, they get none.
    const agents = { getOrchestrator: () => orchestrator, getAgent: () => undefined, database, memory };
    const { chat, runs } = createChatServices(agents, send);
    this.chat = chat;
    this.runs = runs;
    // Comes after both fields are set and is awaited, so whoever awaited `open` can use them at
    // once.
    await runs.restore();
  }

  /**
   * Queued replies and events belong to this object and outlive the restart: a model goes on with
   * the reply that was next, and the events of both lives stand in one list.
   */
  async restart(options?: { killed: boolean }): Promise<void> {
    await this.studio.restart(options);
    await this.open();
  }

  /** What the orchestrator's model says, step by step. */
  script(...replies: ChatReply[]): void {
    this.says('orchestrator', ...replies);
  }

  says(model: string, ...replies: ChatReply[]): void {
    // Calls add up: replies of a second call are said after those still waiting from the first.
    this.replies.set(model, [...(this.replies.get(model) ?? []), ...replies]);
  }

  /** The agent writes its file and says so. */
  writes(key: keyof typeof PLAN_TEXTS, content: string = PLAN_TEXTS[key], expectedSha256?: string): void {
    // Two replies, because the model is asked again once the tool has given its result. The second
    // is said whatever that result was, so a refused commit has to be looked for in the files or
    // in what the agent was told.
    const toolCalls = [{ name: TOOL_IDS.commitPlanArtifact, arguments: { content, expectedSha256 } }];
    this.says(key, { toolCalls }, { text: `${key}：文件已写好。` });
  }

  buildsCanvas(mode: 'replace' | 'append' = 'replace'): void {
    const write = { mode, nodes: CANVAS_NODES, edges: [] };
    const toolCalls = [{ name: TOOL_IDS.writeCanvasJson, arguments: write }];
    this.says('assetGraphBuilder', { toolCalls }, { text: '节点图已写好。' });
  }

  /** Puts all plan files in place, as an earlier run left them. */
  planned(projectId: string): void {
    // Written straight to the disk, past the commit tools and their checks, so neither a run nor
    // an event comes of it.
    for (const [key, text] of Object.entries(PLAN_TEXTS))
      putFile(projectId, getPlanArtifactSpec(key)!.fileName, text);
    putFile(projectId, 'canvas.json', JSON.stringify({ nodes: CANVAS_NODES, edges: [] }, null, 2));
  }

  /** A project of its own, in front of the user. Nobody has said anything yet. */
  async project(fields: Partial<ProjectRecord> = {}, episodeCount = 0): Promise<string> {
    const id = fields.id ?? `p-${randomUUID().slice(0, 8)}`;
    // `id` stands last: `fields` may hold an undefined `id`, which would otherwise replace the one
    // just made.
    await makeProject({ projectType: 'tvc', ...fields, id }, episodeCount);
    setForegroundProject(id);
    // Queues know models, not projects, so leftovers of an earlier test would be said here. A test
    // with two projects has to make both before it scripts anything.
    this.replies.clear();
    this.events = [];
    return id;
  }

  say(
    projectId: string,
    message: string,
    more: Partial<OrchestratorRunRequest> = {},
  ): OrchestratorRunRequest {
    // Each request gets ids of its own unless `more` gives others. It is only enqueued here; the
    // returned request is what `reply` later needs to find the assistant's message.
    const request = {
      projectId,
      stageId: 'topic',
      streamId: randomUUID(),
      userMessageId: randomUUID(),
      assistantMessageId: randomUUID(),
      message,
      ...more,
    };
    this.runs.enqueue(request);
    return request;
  }

  /** The project's next question. */
  async question(projectId: string): Promise<PendingGate> {
    // Looked up anew at each check, as the gate appears only when the run reaches it. No payload
    // at all also counts as no question yet.
    const open = () => this.runs.getSyncPayload(projectId)?.pendingGate;
    await until(() => open() !== undefined, `${projectId} asks something`);
    return open()!;
  }

  async answer(projectId: string, answer: boolean | StageApprovalAnswer | object): Promise<PendingGate> {
    const gate = await this.question(projectId);
    const { streamId, runId } = gate.payload;
    // Gives the event the shape of a window's message. `true` becomes `{ approved: true }` for a
    // tool and `{ resumeData: true }` for a suspended supervisor, while a stage's answer is
    // already an object and stays as it is.
    const given =
      gate.kind === 'stage' ? answer : { [gate.kind === 'tool' ? 'approved' : 'resumeData']: answer };
    const payload = { projectId, streamId, runId, ...(given as object) };
    // Recorded before the answer is given, so it stands ahead of whatever the continued run sends.
    this.events.push({ from: 'window', channel: ANSWER_CHANNELS[gate.kind], payload });
    // Compared by identity: only the very gate that was read above gets the answer.
    await this.runs.answer((one) => one === gate, answer, '已答复');
    return gate;
  }

  /** Waits until nothing runs for the project, answering what it asks on the way. */
  async finish(projectId: string, answerTo?: (gate: PendingGate) => boolean | StageApprovalAnswer | object) {
    const state = () => this.runs.getState(projectId);
    for (;;) {
      // Each round ends in one of two ways: idle means done, another phase means a question. A run
      // that asks twice takes three rounds. Without `answerTo` a question throws at once, with the
      // payload in the message, instead of leaving the test to hang.
      await until(() => state().phase !== 'running', `${projectId} is done`);
      if (state().phase === 'idle') return;
      if (!answerTo)
        throw new Error(`Nobody answers: ${JSON.stringify(this.runs.getSyncPayload(projectId))}`);
      await this.answer(projectId, answerTo(await this.question(projectId)));
    }
  }

  async reply({ projectId, assistantMessageId }: OrchestratorRunRequest) {
    // `topic` is the stage that `say` uses by default.
    const { messages } = await this.chat.sessions.getSession(projectId, 'topic');
    return messages.find(({ id }) => id === assistantMessageId)!;
  }

  /** What an agent was told, in the order of its requests. */
  told(model: string): string[] {
    // As JSON text, so one search covers whole conversations. Quotes and line breaks in it are
    // escaped, and a text searched for must be written likewise.
    return this.gateway.asked(model).map(({ messages }) => JSON.stringify(messages));
  }

  private createAgents(): Agent {
    const { studio } = this;
    // The key is the agent's id, the argument of its commit tool and the name under which `writes`
    // queues its replies, so the three have to agree.
    const planner = (key: keyof typeof PLAN_TEXTS) =>
      studio.agent({
        id: key,
        tools: { commit: createCommitPlanArtifactTool(key), write: createWorkspaceWriteFileTool(), confirm },
      });
    return studio.agent({
      id: 'orchestrator',
      resumeSuspendedTools: true,
      tools: { read: createWorkspaceReadFileTool(), repair: createRepairJsonFileTool(), confirm },
      subAgents: {
        researcher: planner('researcher'),
        viralWriter: planner('viralWriter'),
        storyboardMaster: planner('storyboardMaster'),
        promptMaster: planner('promptMaster'),
        assetGraphBuilder: studio.agent({
          id: 'assetGraphBuilder',
          tools: { write: createWriteCanvasJsonTool() },
        }),
        videoEditor: studio.agent({
          id: 'videoEditor',
          tools: { retime: createPatchZeravuraruTimelineTool(), hear },
        }),
      },
    });
  }
}

/** As if it had written the subtitles of a recording. */
const hear = defineTool({
  id: TOOL_IDS.speechToText,
  description: 'Writes down what is said',
  inputSchema: z.object({}),
  // Only the answer is played: no subtitle file is written.
  execute: async () => ({ success: true, srtPath: 'assets/a.srt' }),
});

const confirm = defineTool({
  id: TOOL_IDS.confirmCreativeChoices,
  description: 'Asks the user',
  inputSchema: z.object({ message: z.string(), questions: z.array(z.string()).optional() }),
  async execute(input, { agent }) {
    // Runs twice for one question. The first time there is no answer and it suspends; once
    // resumed, it gives the user's answer as its result. An answer of `false` counts as none and
    // makes it ask again.
    if (agent.resumeData) return agent.resumeData;
    await agent.suspend({ reason: '需要确认', ...input });
    return undefined;
  },
});

/** One for all tests of the calling file. */
export function startOrchestratorStudio(): OrchestratorStudio {
  // Registers a hook, so the function belongs at the top of a test file and not inside a test. It
  // leaves `open` to the caller.
  beforeAll(() => void useFreshHome());
  const gateway = startGateway();
  return new OrchestratorStudio(gateway, startStudio(gateway));
}
