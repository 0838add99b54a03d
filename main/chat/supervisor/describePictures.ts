import { listUploadedPictures } from '../../projects';

/** No agent sees a picture, and one that guesses asks for another product beside the uploaded one. */
const UNSEEN = '你看不到，外观写“与参考图完全一致”，不要另画';

/** The pictures that the user has put into the project; nothing when there are none. */
export async function describePictures(projectId: string): Promise<string | undefined> {
  const pictures = await listUploadedPictures(projectId).catch(() => []);
  return pictures.length > 0 ? `用户上传的图片（${UNSEEN}）：${pictures.join(' ')}` : undefined;
}
