import { isMadeName, type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { isOwnMedium, nodeResult } from '../../../common/canvas';
import { toSlashes } from '../../../common/paths';
import { REFERENCE_VIDEO_PATH } from '../newProject';
import { readCanvasIn } from '../record/readCanvasIn';
import { findAgentFiles } from './agentFiles';
import { listCanvasFolders, listProjectAssets } from './assetFiles';

export type BroughtFile = ProjectAsset & { address: string };

/** What lies among a project's assets and was not generated, the newest first. */
export interface BroughtFiles {
  /** The pictures, films and sounds that the user has put there, such as his product. */
  media: BroughtFile[];
  /** Clips, stills and sounds that agents have made of them. */
  ofAgents: BroughtFile[];
  /** His slides, PDFs and subtitles. */
  documents: BroughtFile[];
}

export async function listBroughtFiles(projectId: string): Promise<BroughtFiles> {
  const files = (await listProjectAssets({ projectId })).filter(isBrought);
  if (files.length === 0) return { media: [], ofAgents: [], documents: [] };
  // Agents give their nodes ids of their own, such as "cat", and media are named after them.
  const canvases = await Promise.all((await listCanvasFolders(projectId)).map(readCanvasIn));
  const nodes = canvases.flatMap((canvas) => canvas.nodes);
  const made = new Set(nodes.map((node) => !isOwnMedium(node) && nodeResult(node.type, node.data)));
  const brought = files
    .map((asset) => ({ ...asset, address: toProjectAssetUrl(projectId, asset) }))
    .filter(({ address }) => !made.has(address));
  const isOfAgent = await findAgentFiles(projectId);
  const ofAgents = new Set<BroughtFile>();
  for (const file of brought) if (await isOfAgent(file.path)) ofAgents.add(file);
  const his = brought.filter((file) => !ofAgents.has(file));
  return {
    media: his.filter(isMedium),
    ofAgents: [...ofAgents],
    documents: his.filter((file) => !isMedium(file)),
  };
}

export async function listUploadedMedia(projectId: string): Promise<BroughtFile[]> {
  return (await listBroughtFiles(projectId)).media;
}

const isMedium = ({ type }: ProjectAsset) => type === 'image' || type === 'video' || type === 'audio';

function isBrought({ name, path }: ProjectAsset): boolean {
  const file = toSlashes(path);
  // A film whose pattern is followed is a stranger's.
  if (isMadeName(name) || file.endsWith(`/${REFERENCE_VIDEO_PATH}`)) return false;
  return /\/assets\/(?:(?:images|videos?|audio|documents)\/)?[^/]+$/.test(file);
}
