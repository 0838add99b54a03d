import {
  LIP_SYNC_MODEL,
  LTX_DIRECTOR_MODEL_ID,
  QUORVEL_STUDIO_MODEL_ID,
  SEEDVR2_MODEL_ID,
} from '../../../common/settings';
import { gatewayTaskHandler } from '../gateway/gatewayTaskHandler';
import { modelFor } from '../modelFor';
import { makeDirectorBody } from './director/makeDirectorBody';
import { makeBodyWithoutPictures, makeFilmBody, makeUpscaleBody } from './makeFilmBody';
import { makeStudioBody } from './studio/makeStudioBody';

type Body = Record<string, unknown>;
type MakeBody = (args: Record<string, unknown>, signal: AbortSignal) => Promise<Body>;

/** The models that take more than a description with pictures. */
const BODIES: Readonly<Record<string, MakeBody>> = {
  [LTX_DIRECTOR_MODEL_ID]: makeDirectorBody,
  [QUORVEL_STUDIO_MODEL_ID]: makeStudioBody,
  [SEEDVR2_MODEL_ID]: makeUpscaleBody,
};

/** What these make, or make sharper, may last as long as what is said in it; other films are as long as their shots. */
const TALKING = [LIP_SYNC_MODEL, LTX_DIRECTOR_MODEL_ID, QUORVEL_STUDIO_MODEL_ID, SEEDVR2_MODEL_ID];

/** Names under which the gateway no longer knows a model. */
const MODEL_ALIASES: Readonly<Record<string, string>> = {
  'ltx2.3-relay': 'ltx2.3',
  'runninghub/ltx2.3-relay': 'ltx2.3',
};

/** Films of every kind. Media are uploaded before the order, so that it holds addresses which can still be read. */
export const generateVideoHandler = gatewayTaskHandler({
  type: 'generate-video',
  name: 'Video',
  medium: 'video',
  modelKey: 'videoModel',
  extensionOf: () => 'mp4',
  isMeasured: ({ model }) => TALKING.includes(String(model)),
  async prepare(args, { signal }) {
    const named = await modelFor('videoModel', args.model);
    const model = MODEL_ALIASES[named] ?? named;
    const body = await (BODIES[model] ?? makeFilmBody)(args, signal);
    return { model, body, withoutPictures: makeBodyWithoutPictures(body, args) };
  },
  order: async ({ model, body, withoutPictures }) => ({
    model: String(model),
    body: body as Body,
    withoutPictures: withoutPictures as Body | undefined,
  }),
});
