/*
 * Sends a project's picture with a prompt to the gateway's edit address and puts the first picture
 * of the answer into the project under a random name. `orderFile` gets two parts: one reuses a
 * paid answer or places the order, the other reads the picture out of the gateway's reply. A new
 * answer stays in `notFetched` from its arrival until the file is in place, so a failed fetch need
 * not cost a second order. That memory ends with the program.
 */
import { randomUUID } from 'node:crypto';
import { open, readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { isPlainObject, textOf } from '../../../common/json';
import { fingerprintOf, renameWhenFree } from '../../../platform/files';
import { getProjectDir, resolveInWorkspace } from '../../projects';
import {
  emptyAnswer,
  gatewayUrl,
  LARGEST_ORDER_ANSWER,
  LONGEST_SILENCE_MS,
  orderAsTaken,
  PICTURE_SIZE,
  placeOrder,
  readMadeFile,
  readOrderAnswer,
  readRefusal,
  request,
} from '../../remote';
import { isTooEarly, taskQueueService } from '../../tasks';
import { orderAtGateway } from '../gateway/gatewayOfOrder';
import type { Gateway } from '../gateway/openGateway';
import { orderFile } from '../orderFile';

const IMAGE_TYPES: Readonly<Record<string, string>> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
};

/** What was paid for and did not come home, by what was asked for: whoever asks again gets it from there, once. */
const notFetched = new Map<string, Record<string, unknown>>();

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
  // A missing path already makes `stat` reject; this error is for something that is there but is
  // no file, such as a folder.
  if (!(await stat(file)).isFile()) throw new Error(`源图片文件不存在: ${file}`);
  const form = new FormData();
  const fields = { model: edit.model, prompt: edit.prompt, n: String(edit.n), size: edit.size };
  for (const [name, value] of Object.entries(fields)) form.set(name, value);
  form.set('response_format', 'b64_json');
  const type = IMAGE_TYPES[extname(file).toLowerCase()] ?? 'image/png';
  form.set('image', new Blob([await readFile(file)], { type }), basename(file));

  const name = randomUUID().slice(0, 8);
  const imageAt = (ending: string) =>
    resolveInWorkspace(getProjectDir(projectId), 'assets', 'images', `${name}.${ending}`);
  // The file counts by its fingerprint, so a picture changed under the same name is a new wish, as
  // is another prompt or size.
  const wish = JSON.stringify([projectId, await fingerprintOf(file), fields]);
  const paid = notFetched.get(wish);
  // With no await between reading and deleting, two equal calls cannot both take the same paid
  // answer.
  notFetched.delete(wish);
  let revisedPrompt: string | undefined;
  await orderFile(
    {
      signal,
      async order(send, isGood = () => true) {
        if (paid && isGood(paid)) return paid;
        // The program ends after it.
        const made = { ...(await taskQueueService.letFinish(send())), orderedAt: Date.now() };
        // Kept before anything is fetched: if the download then fails, the next equal call finds
        // it.
        notFetched.set(wish, made);
        return made;
      },
    },
    {
      kind: 'Image',
      file: imageAt('png'),
      medium: 'image',
      async send() {
        const made = await orderAtGateway((gateway) => order(gateway, form, edit));
        revisedPrompt = textOf(made.revised_prompt);
        const picture = readMadeFile(made.b64_json, made.url);
        if (!picture) throw emptyAnswer(made, '图片编辑返回了无图片数据');
        return { ...picture, gateway: made.gateway };
      },
    },
  ).catch((error) => {
    // A reused answer goes back only while the error counts as too early for its age. Otherwise it
    // stays out, and the next equal call orders anew.
    if (paid && isTooEarly(error, Number(paid.orderedAt))) notFetched.set(wish, paid);
    throw error;
  });
  notFetched.delete(wish);
  // The file is first written as .png whatever came; a JPEG then moves to the same name with .jpg.
  if (!(await isJpeg(imageAt('png')))) return { imagePath: imageAt('png'), revisedPrompt };
  await renameWhenFree(imageAt('png'), imageAt('jpg'));
  return { imagePath: imageAt('jpg'), revisedPrompt };
}

async function order(
  { root, auth }: Gateway,
  body: FormData,
  { model, size, signal }: Pick<ImageEdit, 'model' | 'size' | 'signal'>,
) {
  const limits = { signal, silentFor: LONGEST_SILENCE_MS, maxBytes: LARGEST_ORDER_ANSWER, ledBy: root };
  const send = () => request(gatewayUrl(root, '/v1/images/edits'), { method: 'POST', body, auth, ...limits });
  const response = await orderAsTaken([root, model], { size }, { size: PICTURE_SIZE }, async (taken) => {
    // The form is shared by all attempts, so the size has to be set again for each.
    body.set('size', taken.size);
    const response = await placeOrder(send, signal);
    if (!response.ok) throw await readRefusal(response, '图片编辑失败');
    return response;
  });
  const answer = await readOrderAnswer(response);
  const [made] = (isPlainObject(answer) && Array.isArray(answer.data) && answer.data) || [];
  if (!isPlainObject(made)) throw emptyAnswer(answer, '图片编辑返回了空结果');
  return made;
}

async function isJpeg(file: string): Promise<boolean> {
  const handle = await open(file);
  try {
    // A JPEG begins with 0xff, a PNG with 0x89. An empty file leaves the zero of the new buffer
    // and counts as no JPEG.
    return (await handle.read(Buffer.alloc(1), 0, 1, 0)).buffer[0] === 0xff;
  } finally {
    await handle.close();
  }
}
