import { messageOf } from '../../../common/errors';
import type { MediaTaskType } from '../../../common/generation';
import { findPlace } from '../../projects';
import { GatewayError } from '../../remote';
import type { RemoteTaskHandler } from '../../tasks';
import { measureSound } from '../measureSound';
import { placeResult } from '../placeResult';
import { downloadGatewayFile, type GatewayJob, pollGatewayJob, submitGatewayJob } from './gatewayJobs';
import { requireGatewayOf } from './gatewayOfOrder';
import { openGateway } from './openGateway';

/** Files of a medium: the project's folder for them, and the field of a task's result with the gateway's address. */
const MEDIA = {
  audio: { mediaDir: 'audio', addressField: 'audioUrl' },
  video: { mediaDir: 'videos', addressField: 'videoUrl' },
} as const;

type TaskArgs = Record<string, unknown>;
type Body = Record<string, unknown>;

/** What the answer to an order, and the result of its task, say of pictures that the gateway did not want. */
interface OrderWithoutPictures {
  /** The reason: it was ordered without them. */
  refusedPictures?: string;
}

/** A kind of sound or film that the gateway makes in its own time. */
export interface GatewayTaskKind extends Omit<RemoteTaskHandler, 'submit' | 'poll' | 'download'> {
  type: MediaTaskType;
  /** Begins the error texts: "Voice clone". */
  name: string;
  medium: keyof typeof MEDIA;
  /**
   * What is sent to the gateway. Raises what is wrong with the arguments: then nothing is paid. `withoutPictures` goes out
   * in place of a body that the gateway refuses.
   */
  order(args: TaskArgs): Promise<{ model: string; body: Body; withoutPictures?: Body }>;
  /** The ending of the file that lies at an address, without its dot. */
  extensionOf(url: string): string;
}

export function gatewayTaskHandler(kind: GatewayTaskKind): RemoteTaskHandler {
  const { name, medium, order, extensionOf, prepare, ...handler } = kind;
  const { mediaDir, addressField } = MEDIA[medium];
  return {
    ...handler,
    async prepare(args, context) {
      // For an episode that is gone it would be paid for, and have no place.
      if (args.episodeId) await findPlace(String(args.projectId), String(args.episodeId));
      if (!prepare) return args;
      // Without a gateway nothing need be uploaded. While it is, somebody may sign in or out.
      const gateway = await openGateway();
      requireGatewayOf(args.modelOf, gateway);
      return { ...(await prepare(args, context)), modelOf: gateway.accountId ?? '' };
    },
    async submit(args, { signal }): Promise<GatewayJob & OrderWithoutPictures> {
      const { withoutPictures, ...wanted } = await order(args);
      const job = { kind: name, ...wanted, modelOf: args.modelOf, signal };
      try {
        return await submitGatewayJob(job);
      } catch (refusal) {
        if (!withoutPictures || !isContentRefused(refusal)) throw refusal;
        const taken = await submitGatewayJob({ ...job, body: withoutPictures }).catch((error) => {
          // Then it was not for the pictures.
          throw isContentRefused(error) ? refusal : error;
        });
        return { ...taken, refusedPictures: messageOf(refusal) };
      }
    },
    async poll(externalTaskId, { signal, ordered }) {
      const { refusedPictures } = (ordered ?? {}) as OrderWithoutPictures;
      const { status, url, error } = await pollGatewayJob({ ...ordered, externalTaskId }, signal);
      if (status === 'failed') return { status, error: error?.message || `${name} generation failed` };
      // Some services call a job done a while before its file is there.
      return status === 'completed' && url
        ? { status, result: { [addressField]: url, ...(refusedPictures && { refusedPictures }) } }
        : { status: 'running', progress: 30 };
    },
    async download(result, destDir, args, { signal, ordered }) {
      const url = String(result[addressField]);
      const { file, address } = await placeResult(args, { mediaDir, extension: extensionOf(url), destDir });
      const { gateway } = (ordered ?? {}) as Partial<GatewayJob>;
      await downloadGatewayFile({ kind: name, url, file, medium, gateway, signal });
      if (medium === 'audio') result.duration = (await measureSound(file)) || Number(args.duration) || 0;
      return [address];
    },
  };
}

/** Whether the gateway has looked at an order and wants none like it: then nothing is paid. */
function isContentRefused(error: unknown): boolean {
  return error instanceof GatewayError && [400, 413, 415, 422].includes(error.status ?? 0);
}

const SOUNDS = ['mp3', 'wav', 'ogg', 'flac', 'm4a', 'aac'];

/** The ending that the address of a sound names, else that of an MP3. */
export function soundExtensionOf(url: string): string {
  const path = URL.canParse(url) ? new URL(url).pathname.toLowerCase() : '';
  return SOUNDS.find((extension) => path.endsWith(`.${extension}`)) ?? 'mp3';
}
