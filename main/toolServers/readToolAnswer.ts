import { isPlainObject, isSame, tryParseJson } from '../../common/json';
import type { Picture } from '../../platform/agents';
import { pictureTypeOf } from '../projects';

/** Shows a picture to the model, and answers where the talk finds it. */
type ShowPicture = (picture: Picture) => Promise<string | undefined>;

/**
 * What agents get of a tool server's answer: everything once, pictures as pictures. Raises the server's own words where
 * it has refused the call.
 */
export async function readToolAnswer(answer: unknown, show: ShowPicture): Promise<unknown> {
  if (!isPlainObject(answer)) return answer;
  const { isError, structuredContent, ...rest } = answer;
  const content = Array.isArray(answer.content) ? answer.content : [];
  if (isError === true) throw new Error(explainRefusal(content, structuredContent));
  const isRepeated = structuredContent === undefined || repeats(structuredContent, content);
  return {
    ...rest,
    ...(Array.isArray(answer.content) && {
      content: await Promise.all(content.map((item) => readItem(item, show))),
    }),
    ...(!isRepeated && { structuredContent }),
  };
}

function explainRefusal(content: readonly unknown[], structured: unknown): string {
  const text = textsOf(content).join('\n').trim();
  if (text) return text;
  return structured ? JSON.stringify(structured) : 'The tool server refused the call, and gave no reason.';
}

function textsOf(content: readonly unknown[]): string[] {
  return content.flatMap((item) =>
    isPlainObject(item) && item.type === 'text' && typeof item.text === 'string' ? item.text : [],
  );
}

/** Servers say the same in both forms, for old and new clients; many put the text, or a list of texts, under one name. */
function repeats(structured: unknown, content: readonly unknown[]): boolean {
  const texts = textsOf(content);
  const said = [content, texts.join('\n').trim(), texts].flatMap((one) => [one, withJsonRead(one)]);
  const members = isPlainObject(structured) ? Object.values(structured) : [];
  return [structured, ...(members.length === 1 ? members : [])]
    .map((value) => (typeof value === 'string' ? value.trim() : value))
    .some((value) => said.some((one) => isSame(one, value)));
}

function withJsonRead(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withJsonRead);
  return typeof value === 'string' ? (tryParseJson(value) ?? value) : value;
}

/** In place of what only a program could read stands that it was there. */
async function readItem(item: unknown, show: ShowPicture): Promise<unknown> {
  if (!isPlainObject(item)) return item;
  const { resource } = item;
  if (item.type === 'resource' && isPlainObject(resource) && typeof resource.blob === 'string') {
    const { blob, ...rest } = resource;
    const { data, note } = await readData(blob, show);
    return { ...item, resource: rest, ...(data && { type: 'image', data }), note };
  }
  if ((item.type !== 'image' && item.type !== 'audio') || typeof item.data !== 'string') return item;
  return { ...item, ...(await readData(item.data, show)) };
}

/** Servers name a picture's type wrongly, send its whole address, or break its lines: services refuse all of that. */
async function readData(given: string, show: ShowPicture) {
  const bytes = Buffer.from(given.replace(/^data:[^,]*,/, ''), 'base64');
  const mimeType = pictureTypeOf(bytes);
  if (!mimeType) return { data: undefined, note: 'The data is left out: only programs can read it.' };
  const data = await show({ mimeType, data: bytes.toString('base64') });
  return { data, note: 'Shown once, right behind the answers of this step.' };
}
