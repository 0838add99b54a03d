/*
 * Asks the bridge for a path through the open dialog, then for that file's content as base64, and
 * folds each way out, a thrown error included, into one result that callers tell apart by
 * `status`.
 */
import { messageOf } from '../../common/errors';

export type PickedImage =
  { status: 'picked'; dataUrl: string } | { status: 'cancelled' } | { status: 'failed'; error: string };

/** Lets the user choose a picture, and answers it as an address that holds all of it. Never rejects. */
export async function pickImageAsDataUrl(): Promise<PickedImage> {
  try {
    const { canceled, filePaths } = await appBridge.dialog.openImage();
    const [filePath] = filePaths;
    if (canceled || !filePath) return { status: 'cancelled' };
    const answer = await appBridge.file.readFileAsBase64({ filePath });
    if (!answer.success) return { status: 'failed', error: answer.error || 'read failed' };
    const { base64, mimeType } = answer.data;
    if (!base64 || !mimeType) return { status: 'failed', error: 'read failed' };
    // The content's own type decides, whatever the dialog let through: `image/png` with `AAAA`
    // becomes `data:image/png;base64,AAAA`, while `application/pdf` fails.
    if (!mimeType.startsWith('image/')) return { status: 'failed', error: `unsupported mime: ${mimeType}` };
    return { status: 'picked', dataUrl: `data:${mimeType};base64,${base64}` };
  } catch (error) {
    return { status: 'failed', error: messageOf(error, 'read failed') };
  }
}
