import { randomUUID } from 'node:crypto';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { maskSecrets } from '../../../common/secrets';
import { putInPlace } from '../../../platform/files';
import { checkMedium } from '../../media';
import { getProjectDir } from '../../projects';
import { GatewayError, OrderUnanswered, request } from '../../remote';
import { type Gateway, withGateway } from '../gateway/openGateway';

const EDIT_MS = 5 * 60_000;
const IMAGE_TYPES: Readonly<Record<string, string>> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
};

export interface ImageEdit {
  projectId: string;
  /** The picture to change; it stays as it is. */
  file: string;
  prompt: string;
  model: string;
  /** "1024x1024" */
  size: string;
  n: number;
  signal: AbortSignal;
}

/** Has the gateway change a picture, and puts the first one that it answers among the project's pictures. */
export async function editProjectImage(
  edit: ImageEdit,
): Promise<{ imagePath: string; revisedPrompt?: string }> {
  const { projectId, file, signal } = edit;
  if (!(await stat(file)).isFile()) throw new Error(`源图片文件不存在: ${file}`);
  const form = new FormData();
  const fields = { model: edit.model, prompt: edit.prompt, n: String(edit.n), size: edit.size };
  for (const [name, value] of Object.entries(fields)) form.set(name, value);
  form.set('response_format', 'b64_json');
  const type = IMAGE_TYPES[extname(file).toLowerCase()] ?? 'image/png';
  form.set('image', new Blob([await readFile(file)], { type }), basename(file));

  const made = await withGateway((gateway) => order(gateway, form, signal));
  const bytes = await readPicture(made, signal);
  const ending = bytes[0] === 0xff ? 'jpg' : 'png';
  const name = `${randomUUID().slice(0, 8)}.${ending}`;
  const imagePath = join(getProjectDir(projectId), 'assets', 'images', name);
  await putInPlace(imagePath, async (temporary) => {
    await writeFile(temporary, bytes);
    await checkMedium(temporary, 'image').catch((cause) => {
      throw new OrderUnanswered(cause.message, { cause });
    });
  });
  return { imagePath, revisedPrompt: textOf(made.revised_prompt) };
}

/** Sent once only: an order costs money. */
async function order({ root, auth }: Gateway, body: FormData, signal: AbortSignal) {
  const response = await request(`${root}/v1/images/edits`, {
    method: 'POST',
    body,
    auth,
    signal,
    within: EDIT_MS,
  });
  const text = await response.text();
  if (!response.ok) {
    const reason = maskSecrets(text || response.statusText);
    throw new GatewayError(`图片编辑失败 (HTTP ${response.status}): ${reason}`, response.status);
  }
  const head = text.slice(0, 80);
  if (!response.headers.get('content-type')?.includes('application/json')) {
    throw new Error(`New API 图片编辑返回了非 JSON 响应: ${head}`);
  }
  const answer = tryParseJson(text);
  if (!isPlainObject(answer)) throw new Error(`New API 图片编辑返回了无效的 JSON: ${head}`);
  const [made] = Array.isArray(answer.data) ? answer.data : [];
  if (!isPlainObject(made)) throw new Error('图片编辑返回了空结果');
  return made;
}

/** It comes with the answer, or lies at an address. */
async function readPicture(made: Record<string, unknown>, signal: AbortSignal): Promise<Buffer> {
  const encoded = textOf(made.b64_json);
  if (encoded) return Buffer.from(encoded, 'base64');
  const url = textOf(made.url);
  if (!url) throw new Error('图片编辑返回了无图片数据');
  const response = await request(url, { signal, within: EDIT_MS });
  if (!response.ok) throw new Error(`Failed to download edited image (HTTP ${response.status})`);
  return Buffer.from(await response.arrayBuffer());
}
