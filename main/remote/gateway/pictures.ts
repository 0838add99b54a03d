/*
 * Orders one picture and, where the answer only gives an address, fetches it in a separate step.
 * `orderPicture` sends through `orderAsTaken`, which may drop the quality or change the size after
 * a refusal, and then reads the first image as bytes or as an address. Saving is left to the
 * caller, who has `downloadPicture` for addresses.
 */
import { extname } from 'node:path';
import { isPlainObject } from '../../../common/json';
import { saveBody } from '../saveBody';
import { chooseSize } from './chooseSize';
import type { GatewayRequests } from './GatewayRequests';
import { type Compromise, orderAsTaken } from './orderAsTaken';
import { emptyAnswer, readOrderAnswer } from './placeOrder';
import { type MadeFile, readMadeFile } from './readMadeFile';

export interface PictureOrder {
  prompt: string;
  /** "1024x1024" */
  size: string;
  model: string;
  quality?: string;
  /**
   * Empty entries are dropped; if none remains, the order goes out as one without references.
   */
  referenceImageDataUrls?: string[];
  signal?: AbortSignal;
}

/** Many models take a few sizes only. */
export const PICTURE_SIZE: Compromise<string> = {
  words:
    /(?<![a-z])sizes?\b|resolution|dimension|width|height|pixel|divisible by|multiples? of|尺寸|分辨率|像素|宽高|宽度|高度|倍数/i,
  instead: chooseSize,
};
/** Some take no word on quality. */
const COMPROMISES = {
  quality: { words: /quality|画质|质量/i, instead: () => undefined },
  size: PICTURE_SIZE,
};

/** Has a picture made, after references where there are some. It comes with the answer or lies at an address. */
export async function orderPicture(gateway: GatewayRequests, order: PictureOrder): Promise<MadeFile> {
  const { prompt, model, signal } = order;
  const references = order.referenceImageDataUrls?.filter(Boolean) ?? [];
  const call = {
    label: 'Image generation request',
    fallback: 'New API image generation failed',
    isOrder: true,
    signal,
  };
  // Only fields that may give way belong here. An empty quality becomes undefined, which is
  // neither sent nor blamed for a refusal.
  const wish = { size: order.size, quality: order.quality || undefined };
  // The callback runs once per attempt, so it must use the size and quality handed to it, not
  // those of `order`. The form is built anew each time for the same reason.
  const response = await orderAsTaken([gateway.root, model], wish, COMPROMISES, ({ size, quality }) =>
    references.length === 0
      ? gateway.post('/v1/images/generations', { model, prompt, size, n: 1, quality }, call)
      : gateway.send('/v1/images/edits', {
          method: 'POST',
          body: editForm({ model, prompt, size, n: '1', quality }, references),
          ...call,
        }),
  );

  const answer = await readOrderAnswer(response);
  // Anything but a list under `data` ends as no image, which the next check turns into an error.
  const [image] = (isPlainObject(answer) && Array.isArray(answer.data) && answer.data) || [];
  // `emptyAnswer` tells a refusal sent with status 200 from an order whose fate is unknown.
  if (!isPlainObject(image)) throw emptyAnswer(answer, 'New API image generation returned no image data');
  const made = readMadeFile(image.b64_json, image.url);
  if (!made) throw emptyAnswer(answer, 'New API image generation returned no image URL');
  return made;
}

function editForm(fields: Record<string, string | undefined>, references: string[]): FormData {
  const form = new FormData();
  // `FormData` would turn undefined into the text "undefined".
  for (const [name, value] of Object.entries(fields)) if (value) form.set(name, value);
  for (const [index, dataUrl] of references.entries()) {
    // `append` keeps all references under the one name, where `set` would leave just the last.
    form.append('image[]', dataUrlToBlob(dataUrl), `reference-${index}.png`);
  }
  return form;
}

/**
 * Expects base64 after the first comma. It throws while the form is being built, so before that
 * attempt is sent.
 */
function dataUrlToBlob(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(',');
  if (comma < 0) throw new Error('Invalid data URL');
  const type = /^data:(image\/[a-z]+)/.exec(dataUrl)?.[1];
  if (!type) throw new Error('Invalid data URL MIME type');
  return new Blob([Buffer.from(dataUrl.slice(comma + 1), 'base64')], { type });
}

/** Fetches a picture that lies at an address. Answers the ending that suits it. */
export async function downloadPicture(
  gateway: GatewayRequests,
  url: string,
  file: string,
  signal?: AbortSignal,
): Promise<string> {
  const response = await gateway.send(url, {
    label: 'Image download request',
    fallback: 'Failed to download generated image',
    signal,
  });
  const type = response.headers.get('content-type') ?? '';
  // The address may be a path without a host, which `new URL` would reject. Taking the path alone
  // keeps a query out of the ending: "/b.gif?v=1.5" gives ".gif".
  const named = URL.canParse(url) ? extname(new URL(url).pathname) : '';
  // The file is written under the name given; the ending is only returned, for the caller to
  // apply.
  await saveBody(response, file);
  return type.includes('jpeg') ? '.jpg' : type.includes('webp') ? '.webp' : named || '.png';
}
