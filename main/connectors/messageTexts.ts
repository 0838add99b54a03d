import type { ChatMessage } from '../../common/chat';
import { TOPIC_MAX_LENGTH } from '../../common/createProject';
import type { ProjectRecord } from '../../common/project';
import type { ConnectorPlatform } from '../../common/settings';
import { cutText } from '../../common/text';

/** The longest text that a platform takes, in UTF-16 units. */
const LIMITS: Record<ConnectorPlatform, number> = { feishu: 4000, telegram: 4096 };
const CUT_MARK = '\n…（已截断）';
const CUT_RESERVE = 20;

/** What every text begins with that the studio itself says in a chat. */
export const SENDER_MARK = '[Tessaloom]';
export const FAILED = `${SENDER_MARK} 处理失败`;
export const PROJECT_GONE = `${SENDER_MARK} 绑定项目已不存在，请 /project unbind 后重新绑定。`;

export const nameOf = ({ topic, id }: ProjectRecord): string => oneLine(topic) || id;

/** For titles and the like: somebody else may have written them, with lines that would pass for others. */
export function oneLine(text: string): string {
  return cutText(text.replace(/\s+/g, ' ').trim(), TOPIC_MAX_LENGTH);
}

export function truncateForPlatform(text: string, platform: ConnectorPlatform): string {
  const limit = LIMITS[platform];
  return text.length <= limit ? text : firstUnits(text, limit - CUT_RESERVE) + CUT_MARK;
}

/** The whole of a text, in as many messages as it needs: split between lines, and only a longer line within it. */
export function splitForPlatform(text: string, platform: ConnectorPlatform): string[] {
  const limit = LIMITS[platform];
  const messages: string[] = [];
  let rest = text;
  while (rest.length > limit) {
    const lineEnd = rest.lastIndexOf('\n', limit);
    const message = lineEnd > 0 ? rest.slice(0, lineEnd) : firstUnits(rest, limit);
    messages.push(message);
    rest = rest.slice(message.length).replace(/^\n/, '');
  }
  return [...messages, rest];
}

/** Half a character would be refused, and the whole message with it. */
function firstUnits(text: string, count: number): string {
  return text.slice(0, count).replace(/[\uD800-\uDBFF]$/, '');
}

/** The last thing that a reply says; without any text of its own, what is stored with it but code. */
export function extractConnectorSummary({
  parts = [],
  content,
}: Pick<ChatMessage, 'parts' | 'content'>): string {
  const said = parts.filter(({ type, content }) => type === 'text' && content?.trim()).at(-1);
  if (said) return said.content?.trim() ?? '';
  return content
    .trim()
    .replace(/```[\s\S]*?```/g, '')
    .trim()
    .replace(/\n{3,}/g, '\n\n');
}
