import { isProductImage, isStyleReference } from '../../../common/createProject';
import { taskResultAssetUrl } from '../../../common/tasks';
import { listUploadedMedia } from '../../projects';
import { taskQueueService } from '../../tasks';

const MOST_MEDIA = 20;

/** No agent sees a picture, and one that guesses asks for another product beside the uploaded one. */
const UNSEEN = '你看不到，外观写“与参考图完全一致”，不要另画';
const FOR_STYLE = '你看不到，只用来定光线、色彩和氛围，不照着画里面的东西';
const FOOTAGE = '剪进影片的素材，不当图片的参考';
const SOUND = '录好的口播和配乐直接用，不另做';

/** The pictures, films and sounds that the user has put into the project, by their names; nothing when there are none. */
export async function describePictures(projectId: string): Promise<string | undefined> {
  // What the program has made stays among the assets when its node is gone.
  const made = new Set(taskQueueService.getQueue({ projectId }).map(taskResultAssetUrl));
  const brought = await listUploadedMedia(projectId).catch(() => []);
  const media = brought.filter(({ address }) => !made.has(address));
  const list = (title: string, isListed: (name: string, type: string) => boolean) => {
    const listed = media.filter(({ name, type }) => isListed(name, type));
    // The product comes first, however many others there are.
    listed.sort((one, other) => Number(isProductImage(other.name)) - Number(isProductImage(one.name)));
    const names = listed.slice(0, MOST_MEDIA).map(({ name, address }) => `${name} ${address}`);
    return names.length > 0 ? [`${title}：${names.join('；')}`] : [];
  };
  const lines = [
    ...list(`用户上传的图片（${UNSEEN}）`, (name, type) => type === 'image' && !isStyleReference(name)),
    ...list(`用户上传的风格参考（${FOR_STYLE}）`, (name, type) => type === 'image' && isStyleReference(name)),
    // A film that only sets the style is a stranger's.
    ...list(`用户上传的视频（${FOOTAGE}）`, (name, type) => type === 'video' && !isStyleReference(name)),
    ...list(`用户上传的声音（${SOUND}）`, (_, type) => type === 'audio'),
  ];
  return lines.length > 0 ? lines.join('\n') : undefined;
}
