import type { MediaTaskType } from '../../../common/generation';
import type { ModelSettingKey } from '../../../common/settings';
import { findPlace } from '../../projects';
import { type Compromise, orderAsTaken } from '../../remote';
import { payerAt } from '../../settings';
import type { RemoteTaskHandler } from '../../tasks';
import { fetchOverOlder, keepOlderFilm } from '../keepOlder';
import { measureSound } from '../measureSound';
import { placeResult } from '../placeResult';
import { chooseSeconds } from './chooseSeconds';
import { downloadGatewayFile, type GatewayJob, pollGatewayJob, submitGatewayJob } from './gatewayJobs';
import { requireGatewayOf } from './gatewayOfOrder';
import { openGateway } from './openGateway';
import { orderFromKnownModel } from './orderFromKnownModel';
import { notesOf, type OrderNotes } from './orderNotes';
import { orderOnceMoreWithoutPictures } from './withoutPictures';

/** Files of a medium: the project's folder for them, and the field of a task's result with the gateway's address. */
const MEDIA = {
  audio: { mediaDir: 'audio', addressField: 'audioUrl' },
  video: { mediaDir: 'videos', addressField: 'videoUrl' },
} as const;

/** Many services make films of a few lengths only. */
const SECONDS: Compromise<number | undefined> = { words: /duration|seconds|时长/i, instead: chooseSeconds };

type TaskArgs = Record<string, unknown>;
type Body = Record<string, unknown>;

/** A kind of sound or film that the gateway makes in its own time. */
export interface GatewayTaskKind extends Omit<RemoteTaskHandler, 'submit' | 'poll' | 'download'> {
  type: MediaTaskType;
  /** Begins the error texts: "Voice clone". */
  name: string;
  medium: keyof typeof MEDIA;
  /** The setting that names a model for it, where more than one can do it. */
  modelKey?: ModelSettingKey;
  /**
   * What is sent to the gateway. Raises what is wrong with the arguments: then nothing is paid. `withoutPictures` goes out
   * in place of a body that the gateway refuses.
   */
  order(args: TaskArgs): Promise<{ model: string; body: Body; withoutPictures?: Body }>;
  /** Whether a finished film is measured: it speaks, and a cut must not lose its last words. Sounds always are. */
  isMeasured?(args: TaskArgs): boolean;
  /** The ending of the file that lies at an address, without its dot. */
  extensionOf(url: string): string;
}

export function gatewayTaskHandler(kind: GatewayTaskKind): RemoteTaskHandler {
  const { name, medium, modelKey: key, order, extensionOf, prepare, isMeasured, ...handler } = kind;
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
      return { ...(await prepare(args, context)), modelOf: payerAt(gateway) };
    },
    async submit(args, context): Promise<GatewayJob & OrderNotes> {
      const { model, body, withoutPictures } = await order(args);
      const gateway = await openGateway();
      const submit = (wanted: Body) => {
        const job = { kind: name, modelOf: args.modelOf, signal: context.signal };
        // Where a whole workflow goes along, its length stands there, too.
        const seconds = wanted.nodeInfoList ? undefined : Number(wanted.duration) || undefined;
        const submitTo = (known: string) =>
          orderAsTaken([gateway.root, known], { seconds }, { seconds: SECONDS }, (taken) =>
            submitGatewayJob({
              ...job,
              model: known,
              body: taken.seconds === seconds ? wanted : { ...wanted, duration: taken.seconds },
            }),
          );
        return orderFromKnownModel({ key, model, gateway }, submitTo, context);
      };
      return orderOnceMoreWithoutPictures(
        () => submit(body),
        withoutPictures && (() => submit(withoutPictures)),
      );
    },
    async poll(externalTaskId, { signal, ordered }) {
      const { status, url, error } = await pollGatewayJob({ ...ordered, externalTaskId }, signal);
      if (status === 'failed') return { status, error: error?.message || `${name} generation failed` };
      // Some services call a job done a while before its file is there.
      return status === 'completed' && url
        ? { status, result: { [addressField]: url, ...notesOf(ordered) } }
        : { status: 'running', progress: 30 };
    },
    async download(result, destDir, args, { signal, ordered }) {
      const url = String(result[addressField]);
      const { file, address } = await placeResult(args, { mediaDir, extension: extensionOf(url), destDir });
      const { gateway } = (ordered ?? {}) as Partial<GatewayJob>;
      const made = { kind: name, url, file, medium, gateway, signal };
      if (medium === 'audio') await downloadGatewayFile(made);
      else await fetchOverOlder(file, () => downloadGatewayFile({ ...made, keepOlder: keepOlderFilm }));
      // The record needs no second copy of what came in the answer itself.
      if (url.startsWith('data:')) result[addressField] = address;
      if (medium === 'audio') result.duration = (await measureSound(file)) || Number(args.duration) || 0;
      else if (isMeasured?.(args)) result.duration = (await measureSound(file)) || undefined;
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
