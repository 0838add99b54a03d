/*
 * Turns the timeline and settings stored with a task into an order for the remote workflow, in
 * which each compiled field becomes one entry for the same node. Both parts are parsed and
 * validated before any upload, so a malformed order fails without sending files.
 */
import {
  ltxDirectorScalarsSchema,
  ltxDirectorTimelineSchema,
  validateLtxDirectorRequest,
} from '../../../../common/generation';
import { OssService } from '../../../account';
import { uploadAssets } from '../uploadAssets';
import { compileDirectorFields, filesOf } from './compileDirectorFields';

/** The node of the remote workflow that reads the timeline. */
const DIRECTOR_NODE_ID = '208';

/** A film laid out on tracks, as the remote workflow takes it. */
export async function makeDirectorBody(
  args: Record<string, unknown>,
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  const { data: timeline } = ltxDirectorTimelineSchema.safeParse(args.ltxDirectorTimeline);
  const { data: scalars } = ltxDirectorScalarsSchema.safeParse(args.ltxDirectorScalars);
  if (!timeline || !scalars) {
    throw new Error('ltxDirector generate requires valid ltxDirectorTimeline and ltxDirectorScalars');
  }
  validateLtxDirectorRequest(timeline);
  // The uploads must come before compiling: compileDirectorFields looks up each asset address in
  // this map and throws where it finds no https address.
  const uploads = await uploadAssets(args, filesOf(timeline), uploadTrackFile, signal);
  const fields = compileDirectorFields(timeline, scalars, uploads);
  // Without a global prompt the length stands in as text: 5 seconds give "5".
  return {
    prompt: timeline.global_prompt || String(scalars.duration_seconds),
    duration: scalars.duration_seconds,
    nodeInfoList: Object.entries(fields).map(([fieldName, fieldValue]) => ({
      nodeId: DIRECTOR_NODE_ID,
      fieldName,
      fieldValue,
    })),
    instanceType: 'default',
    usePersonalQueue: false,
  };
}

function uploadTrackFile(file: string): Promise<string> {
  const storage = new OssService();
  // Anything without one of these three extensions, sounds included, goes up as a plain file.
  return /\.(mp4|mov|webm)$/i.test(file)
    ? storage.uploadVideo(file, 'ltx-director/videos')
    : storage.uploadFile(file, 'ltx-director');
}
