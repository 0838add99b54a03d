import { randomUUID } from 'node:crypto';
import { type Answer, holds } from '../kit';

export interface GatewayJob {
  id: string;
  body: Record<string, unknown>;
  /** How often this job was asked for. */
  polls: number;
  /** The answers still to come; the last one stays. */
  answers: Answer[];
}

/** The gateway's asynchronous tasks: each submit makes a job whose polls are answered from a script. */
export class TaskScript {
  /** In the order of the submits: two equal ones mean that a task was started twice. */
  readonly jobs: GatewayJob[] = [];
  private readonly scripts: { part: object; answers: Answer[] }[] = [];

  /** `result` makes the address that a job without a script completes with, at its first poll. */
  constructor(private readonly result: (job: GatewayJob) => string | Promise<string>) {}

  /** The polls of the next job whose body has `part`. Plain records are sent as JSON; see `pollAnswer`. */
  script(part: object, ...answers: object[]): void {
    this.scripts.push({ part, answers: answers.map((json) => ({ json })) });
  }

  async submit(body: Record<string, unknown>): Promise<Answer> {
    const index = this.scripts.findIndex(({ part }) => holds(body, part));
    const [script] = index < 0 ? [] : this.scripts.splice(index, 1);
    const job: GatewayJob = { id: `task-${randomUUID()}`, body, polls: 0, answers: script?.answers ?? [] };
    this.jobs.push(job);
    if (!script) job.answers.push({ json: pollAnswer({ status: 'success', url: await this.result(job) }) });
    return { json: { task_id: job.id, status: 'queued' } };
  }

  poll(id: string): Answer {
    const job = this.jobs.find((job) => job.id === id);
    if (!job) return { status: 404, json: { code: 'task_not_exist', message: 'Task not found', data: null } };
    job.polls++;
    return job.answers.length > 1 ? job.answers.shift()! : job.answers[0]!;
  }
}

/**
 * A task's state in any of the shapes that the gateway passes on: how deep it lies below `data`, and the
 * fields that hold status and address ("results[].fileUrl", "output.task_status").
 */
export function pollAnswer(state: {
  status?: string;
  url?: string;
  error?: string;
  layer?: 0 | 1 | 2;
  statusField?: string;
  urlField?: string;
}): object {
  const fields = [
    state.status === undefined ? {} : nest(state.statusField ?? 'status', state.status),
    state.url === undefined ? {} : nest(state.urlField ?? 'result_url', state.url),
    state.error === undefined ? {} : { error: { message: state.error } },
  ].reduce(merge);
  let answer = fields;
  for (let layer = state.layer ?? 0; layer > 0; layer--) answer = { data: answer };
  return answer;
}

function nest(path: string, value: string): object {
  return path.split('.').reduceRight<unknown>((inner, key) => {
    return key.endsWith('[]') ? { [key.slice(0, -2)]: [inner] } : { [key]: inner };
  }, value) as object;
}

function merge(first: object, second: object): object {
  const merged: Record<string, unknown> = { ...first };
  for (const [key, value] of Object.entries(second)) {
    const before = merged[key];
    const bothRecords = [before, value].every((item) => typeof item === 'object' && !Array.isArray(item));
    merged[key] = before !== undefined && bothRecords ? merge(before as object, value as object) : value;
  }
  return merged;
}
