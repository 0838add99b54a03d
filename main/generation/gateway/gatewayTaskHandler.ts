import type { MediaTaskType } from '../../../common/generation';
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

/** A kind of sound or film that the gateway makes in its own time. */
export interface GatewayTaskKind extends Omit<RemoteTaskHandler, 'submit' | 'poll' | 'download'> {
  type: MediaTaskType;
  /** Begins the error texts: "Voice clone". */
  name: string;
  medium: keyof typeof MEDIA;
  /** What is sent to the gateway. Raises what is wrong with the arguments: then nothing is paid. */
  order(args: TaskArgs): Promise<{ model: string; body: Record<string, unknown> }>;
  /** The ending of the file that lies at an address, without its dot. */
  extensionOf(url: string): string;
}

export function gatewayTaskHandler(kind: GatewayTaskKind): RemoteTaskHandler {
  const { name, medium, order, extensionOf, prepare, ...handler } = kind;
  const { mediaDir, addressField } = MEDIA[medium];
  return {
    ...handler,
    prepare:
      prepare &&
      (async (args, context) => {
        // Without a gateway nothing need be uploaded. While it is, somebody may sign in or out.
        const gateway = await openGateway();
        requireGatewayOf(args.modelOf, gateway);
        return { ...(await prepare(args, context)), modelOf: gateway.accountId ?? '' };
      }),
    async submit(args, { signal }) {
      return submitGatewayJob({ kind: name, ...(await order(args)), modelOf: args.modelOf, signal });
    },
    async poll(externalTaskId, { signal, ordered }) {
      const { status, url, error } = await pollGatewayJob({ ...ordered, externalTaskId }, signal);
      if (status === 'failed') return { status, error: error?.message || `${name} generation failed` };
      // Some services call a job done a while before its file is there.
      return status === 'completed' && url
        ? { status, result: { [addressField]: url } }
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

const SOUNDS = ['mp3', 'wav', 'ogg', 'flac', 'm4a', 'aac'];

/** The ending that the address of a sound names, else that of an MP3. */
export function soundExtensionOf(url: string): string {
  const path = URL.canParse(url) ? new URL(url).pathname.toLowerCase() : '';
  return SOUNDS.find((extension) => path.endsWith(`.${extension}`)) ?? 'mp3';
}
