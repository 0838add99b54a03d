/*
 * Turns slash commands written in a chat into answer texts and into changes of that chat's binding
 * to a project. The dispatcher looks the parsed words up in a table, hands the remaining words to
 * a handler and returns the handler's text, so sending it is up to the caller. Listing and binding
 * work as a pair: the first remembers which ids a chat was shown, the second turns a number back
 * into one of them. That memory lasts as long as the router object, and binding falls back to a
 * fresh list without it.
 */
import type { ProjectRecord } from '../../../common/project';
import { listProjects, readProjectIfNotDeleted } from '../../projects';
import type { ConnectorInboundMessage } from '../ConnectorAdapter';
import type { ConnectorBinding, ConnectorBindingStore } from '../ConnectorBindingStore';
import { nameOf, oneLine, PROJECT_GONE, SENDER_MARK } from '../messageTexts';
import { parseConnectorCommand } from './parseConnectorCommand';

export interface ConnectorCommandServices {
  bindings: ConnectorBindingStore;
  /** Answers whether there was a run to stop. */
  abortProjectRun(projectId: string): Promise<boolean>;
}

interface Command {
  message: ConnectorInboundMessage;
  binding?: ConnectorBinding;
  /** What follows the command's own word. */
  words: string[];
}

const PLATFORM_NAMES = { feishu: '飞书', telegram: 'Telegram' };

const HELP = `${SENDER_MARK} 可用命令：
/help · 命令列表
/whoami · 查看你的 ID（用于白名单）
/project list · 列出项目
/project bind <序号> · 绑定当前聊天
/project unbind · 解除绑定
/current · 查看当前绑定
/push on|off · 项目总结回推开关
/stop · 中止当前任务
系统通知（定时任务/媒体任务/审批）会推送到白名单，无需绑定项目。
绑定项目后可发消息与 Agent 对话，并接收项目总结回推。`;

/** Answers the commands with which people in a chat choose what it talks to. */
export class ConnectorCommandRouter {
  /**
   * Keys are in small letters with one space between two words, the form that dispatch builds; a
   * key with capitals would never match.
   */
  private readonly commands: Record<string, (command: Command) => string | Promise<string>> = {
    help: () => HELP,
    帮助: () => HELP,
    whoami: describeSender,
    id: describeSender,
    current: describeBinding,
    当前: describeBinding,
    'project list': (command) => this.list(command),
    'project bind': (command) => this.bind(command),
    'project unbind': (command) => this.unbind(command),
    push: (command) => this.switchPush(command),
    stop: (command) => this.stop(command),
  };

  /** The ids of the projects that each chat was last shown: its numbers mean these, whatever has changed since. */
  private readonly shown = new Map<string, string[]>();

  constructor(private readonly services: ConnectorCommandServices) {}

  /** Nothing when the message is no command. Never rejects. */
  async dispatch(message: ConnectorInboundMessage, binding?: ConnectorBinding): Promise<string | undefined> {
    const words = parseConnectorCommand(message.text);
    if (!words) return undefined;
    // "/project bind 2" gives the name "project bind" and leaves ["2"]; "/push on" gives "push"
    // and leaves ["on"].
    const length = words[0] === 'project' ? 2 : 1;
    const name = words.slice(0, length).join(' ');
    // Own keys only: "/constructor" would otherwise find a member that every object inherits, and
    // call it.
    const answer = Object.hasOwn(this.commands, name) ? this.commands[name] : undefined;
    if (!answer) return `${SENDER_MARK} 未知命令，发送 /help 查看。`;
    try {
      // Awaited inside the try, so that a rejecting handler ends in the catch below and not at the
      // caller.
      return await answer({ message, binding, words: words.slice(length) });
    } catch (error) {
      console.error('[ConnectorCommandRouter] command failed:', error);
      return `${SENDER_MARK} 命令执行失败，请稍后重试。`;
    }
  }

  private async list({ message }: Command): Promise<string> {
    const projects = await listProjects();
    // Stored before the check for an empty list, so an empty answer also replaces what the chat
    // was shown earlier.
    this.shown.set(
      chatKey(message),
      projects.map(({ id }) => id),
    );
    if (projects.length === 0) return `${SENDER_MARK} 本地暂无项目，请先在 Tessaloom 中创建项目。`;
    return [
      `${SENDER_MARK} 本地项目：`,
      ...projects.map((project, index) => `${index + 1}. ${nameOf(project)} (${typeOf(project)})`),
      '使用 /project bind <序号> 绑定当前聊天',
    ].join('\n');
  }

  private async bind({ message, words }: Command): Promise<string> {
    const number = Number.parseInt(words[0] ?? '', 10);
    // Written as a negation to catch NaN too, which a missing word or one like "abc" gives. "0" is
    // refused as well, while "2x" counts as 2.
    if (!(number >= 1)) {
      return `${SENDER_MARK} 请使用 /project bind <序号>，先用 /project list 查看序号。`;
    }
    const shown = this.shown.get(chatKey(message));
    // A chat that was shown no list, or an empty one, gets its number from the order of the
    // moment.
    const ids = shown?.length ? shown : (await listProjects()).map(({ id }) => id);
    // People count from 1: with three ids, "3" reads ids[2], and "4" reads ids[3], which is
    // undefined and answered as an invalid number.
    const id = ids[number - 1];
    if (!id) return `${SENDER_MARK} 无效序号，当前共 ${ids.length} 个项目。`;
    // A remembered id may belong to a project that was deleted after the list was shown.
    const project = await readProjectIfNotDeleted(id);
    if (!project) return `${SENDER_MARK} 这个项目已被删除，请重新发送 /project list。`;
    const { platform, chatId, chatTitle, isPrivate, senderId: madeBy } = message;
    this.services.bindings.upsert({ platform, chatId, chatTitle, isPrivate, madeBy, projectId: project.id });
    return `${SENDER_MARK} 已绑定到「${nameOf(project)}」。\n现在可以直接发消息与 Agent 对话。`;
  }

  private async unbind({ binding }: Command): Promise<string> {
    if (!binding) return `${SENDER_MARK} 当前聊天未绑定任何项目。`;
    // A deleted project does not prevent the unbinding; the answer then names its id instead of
    // its name.
    const project = await readProjectIfNotDeleted(binding.projectId);
    this.services.bindings.deleteById(binding.id);
    return `${SENDER_MARK} 已解除与「${project ? nameOf(project) : binding.projectId}」的绑定。`;
  }

  private switchPush({ binding, words: [word = ''] }: Command): string {
    if (!binding) return `${SENDER_MARK} 当前聊天未绑定项目，请先 /project bind。`;
    // The parser has put the words in small letters, so "/push ON" passes here.
    if (!['on', 'off'].includes(word)) return `${SENDER_MARK} 用法：/push on 或 /push off`;
    const pushEnabled = word === 'on';
    this.services.bindings.upsert({ ...binding, pushEnabled });
    return `${SENDER_MARK} 推送已${pushEnabled ? '开启' : '关闭'}。`;
  }

  private async stop({ binding }: Command): Promise<string> {
    if (!binding) return `${SENDER_MARK} 当前聊天未绑定项目。`;
    const isStopping = await this.services.abortProjectRun(binding.projectId);
    return `${SENDER_MARK} ${isStopping ? '已发送中止请求。' : '当前没有进行中的任务。'}`;
  }
}

function describeSender({ message: { platform, senderId, chatId } }: Command): string {
  return `${SENDER_MARK} 你的信息：
平台：${PLATFORM_NAMES[platform]}
发送者 ID：${senderId}
聊天 ID：${chatId}
请将发送者 ID 添加到 Tessaloom 设置 → Connectors → 白名单。`;
}

async function describeBinding({ binding }: Command): Promise<string> {
  if (!binding) return `${SENDER_MARK} 当前聊天未绑定项目。使用 /project list 查看项目。`;
  const project = await readProjectIfNotDeleted(binding.projectId);
  if (!project) return PROJECT_GONE;
  return `${SENDER_MARK} 当前绑定：
项目：${nameOf(project)}
类型：${typeOf(project)}
推送：${binding.pushEnabled ? '开启' : '关闭'}`;
}

/**
 * The platform is part of the key, so equal chat ids on two platforms do not share one remembered
 * list.
 */
const chatKey = ({ platform, chatId }: ConnectorInboundMessage) => `${platform} ${chatId}`;

function typeOf({ projectType }: ProjectRecord): string {
  return oneLine(projectType ?? '') || 'general';
}
