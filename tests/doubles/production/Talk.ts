import { isPlainObject, tryParseJson } from '../../../common/json';
import { type ChatReply, type ChatRequest, messageText } from '../gateway';

/** A tool call that the model has made, with what came of it. */
export interface Call {
  name: string;
  arguments: Record<string, unknown>;
  answer: Record<string, unknown>;
  /** The answer as it came. */
  text: string;
}

/** What the program adds to a conversation by itself to keep a model at its work. */
const REMINDER = /^(规划阶段|检测到 video|已完成足够|canvas\.json|请基于|Continue\.|用户已停止)/;

/** Ends a conversation in which a reply has failed, and is wanted again. */
const ASKED_AGAIN = /^The reply ended here/;

const STATE_NOTE = /^\[系统状态\][\s\S]*?下面是用户的消息\]\s*/;

/** A request as the one who is asked reads it: what is wanted, and what has been done for it so far. */
export class Talk {
  readonly system: string;
  /** How the project stands, as the program tells it before the user's words. */
  readonly state: string;
  /** The last words of the user, or of the agent that delegates. */
  readonly wish: string;
  /** What was said to the user before that. */
  readonly before: string;
  /** What the program has asked since then. */
  readonly reminder: string;
  /** Since the wish, in their order. */
  readonly calls: Call[];

  /** Whether the user has pressed "retry" over what stands there. */
  readonly isAskedAgain: boolean;

  constructor(private readonly request: ChatRequest) {
    const messages = request.messages.filter(({ content }) => !ASKED_AGAIN.test(messageText(content)));
    this.isAskedAgain = ASKED_AGAIN.test(messageText(request.messages.at(-1)?.content));
    const whole = messages.map(({ content }) => messageText(content));
    this.state = whole.flatMap((text) => STATE_NOTE.exec(text) ?? []).at(-1) ?? '';
    const texts = whole.map((text) => text.replace(STATE_NOTE, ''));
    this.system = texts.filter((_, at) => /system|developer/.test(messages[at]!.role)).join('\n\n');
    const asked = messages.findLastIndex(({ role }, at) => role === 'user' && !REMINDER.test(texts[at]!));
    this.wish = texts[asked] ?? '';
    this.before = texts[messages.findLastIndex(({ role }, at) => role === 'assistant' && at < asked)] ?? '';
    const isReminded = messages.at(-1)?.role === 'user' && asked < messages.length - 1;
    this.reminder = isReminded ? texts.at(-1)! : '';
    const answers = new Map(messages.map(({ tool_call_id: id }, at) => [id, texts[at]!]));
    this.calls = messages.slice(asked + 1).flatMap(({ tool_calls: calls = [] }) =>
      (calls as { id: string; function: { name: string; arguments: string } }[]).flatMap((call) => {
        const text = answers.get(call.id) ?? '';
        const [given, answer] = [call.function.arguments, text].map((json) => {
          const value = tryParseJson(json);
          return isPlainObject(value) ? value : {};
        });
        return [{ name: call.function.name, arguments: given!, answer: answer!, text }];
      }),
    );
  }

  /** The last call of a tool, if there was one. */
  last(name: string | RegExp): Call | undefined {
    return this.calls.findLast((call) =>
      typeof name === 'string' ? call.name === name : name.test(call.name),
    );
  }

  /** The text of a file that was read since the wish; empty when there is none. */
  read(path: string): string {
    const call = this.calls.findLast(
      ({ name, arguments: given }) => name === 'workspace_read_file' && given.relativePath === path,
    );
    return String(call?.answer.content ?? '');
  }

  offers(tool: string): boolean {
    return Boolean(this.request.tools?.some((offered) => offered.function.name === tool));
  }

  /** What a tool says of itself. */
  describes(tool: string): string {
    const offered = this.request.tools?.find(({ function: { name } }) => name === tool);
    return (offered?.function as { description?: string } | undefined)?.description ?? '';
  }

  /** In the language of the user, whose own words stand in the briefing of everyone who is delegated to. */
  inWords(chinese: string, english: string): string {
    return isEnglish(this.field('用户的原话') || this.wish) ? english : chinese;
  }

  /** The rest of the line that begins with a name, in the wish and then in what the system says. */
  field(name: string): string {
    const line = new RegExp(`^(?:- )?${name}[:：]\\s*(.*)$`, 'm');
    return (line.exec(this.wish) ?? line.exec(this.system))?.[1]?.trim() ?? '';
  }
}

/** Whether the user has written English. */
export const isEnglish = (text: string) => /[a-z]/i.test(text) && !/\p{Script=Han}/u.test(text);

export const say = (text: string): ChatReply => ({ text });

export function use(name: string, args: object = {}, text?: string): ChatReply {
  return { text, toolCalls: [{ name, arguments: args }] };
}

export function readFiles(...paths: string[]): ChatReply {
  const read = (relativePath: string) => ({
    name: 'workspace_read_file',
    arguments: { relativePath, maxChars: 120_000 },
  });
  return { toolCalls: paths.map(read) };
}
