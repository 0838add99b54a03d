import { dirname } from 'node:path/posix';
import { toProjectRelativePath } from '../../../common/assets';
import { isProductImage, isStyleReference } from '../../../common/createProject';
import { taskResultAssetUrl } from '../../../common/tasks';
import { lengthOf } from '../../media';
import { type BroughtFile, type BroughtFiles, listBroughtFiles } from '../../projects';
import { taskQueueService } from '../../tasks';

const MOST_MEDIA = 20;

/** No agent sees a picture, and one that guesses asks for another product beside the uploaded one. */
const UNSEEN = '你看不到，外观写“与参考图完全一致”，不要另画';
const FOR_STYLE = '你看不到，只用来定光线、色彩和氛围，不照着画里面的东西';
const FOOTAGE = '剪进影片的素材，不当图片的参考';
const SOUND = '录好的口播和配乐直接用，不另做；镜头总长跟口播';
const TO_READ = '用 workspace_read_file 读';
const NONE: BroughtFiles = { media: [], ofAgents: [], documents: [] };

/** What the user has put into the project, by its names, and what agents have cut of it; nothing when there is none. */
export async function describePictures(projectId: string): Promise<string | undefined> {
  // What the program has made stays among the assets when its node is gone.
  const made = new Set(taskQueueService.getQueue({ projectId }).map(taskResultAssetUrl));
  const { media, ofAgents, documents } = await listBroughtFiles(projectId).catch(() => NONE);
  const brought = media.filter(({ address }) => !made.has(address));
  const isOfType = (wanted: string) => (file: BroughtFile) =>
    file.type === wanted && (wanted === 'audio' || !isStyleReference(file.name));
  const pictures = brought.filter(isOfType('image'));
  // The product comes first, however many others there are.
  pictures.sort((one, other) => Number(isProductImage(other.name)) - Number(isProductImage(one.name)));
  const styles = brought.filter(({ type, name }) => type === 'image' && isStyleReference(name));
  const nameDocument = ({ path }: BroughtFile) => toProjectRelativePath(projectId, path);
  const lines = [
    await tell(projectId, `用户上传的图片（${UNSEEN}）`, pictures),
    await tell(projectId, `用户上传的风格参考（${FOR_STYLE}）`, styles),
    // A film that only sets the style is a stranger's.
    await tell(projectId, `用户上传的视频（${FOOTAGE}）`, brought.filter(isOfType('video'))),
    await tell(projectId, `用户上传的声音（${SOUND}）`, brought.filter(isOfType('audio')), nameSound),
    await tell(projectId, `用户上传的文档和字幕（${TO_READ}）`, documents, nameDocument),
    await tell(projectId, '已经剪好、截好的文件', ofAgents),
  ].filter(Boolean);
  return lines.length > 0 ? lines.join('\n') : undefined;
}

const nameMedium = ({ name, address }: BroughtFile) => `${name} ${address}`;

async function tell(
  projectId: string,
  title: string,
  files: readonly BroughtFile[],
  nameOf: (file: BroughtFile) => string | Promise<string> = nameMedium,
): Promise<string | undefined> {
  if (files.length === 0) return undefined;
  const names = await Promise.all(files.slice(0, MOST_MEDIA).map(nameOf));
  // An episode has folders of its own.
  const folderOf = ({ path }: BroughtFile) => dirname(toProjectRelativePath(projectId, path));
  const folders = new Set(files.slice(MOST_MEDIA).map(folderOf));
  const rest = folders.size > 0 ? `……共 ${files.length} 个，其余在 ${[...folders].join('、')}` : '';
  return `${title}：${names.join('；')}${rest}`;
}

/** Nobody can plan a film to a recording without its length. */
async function nameSound(file: BroughtFile): Promise<string> {
  const seconds = await lengthOf(file.path);
  return `${nameMedium(file)}${seconds > 0 ? `（${Math.round(seconds * 10) / 10} 秒）` : ''}`;
}
