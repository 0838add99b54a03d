import { z } from 'zod';
import { parseJson } from '../../../common/json';
import { projectFile } from '../../../common/project';
import {
  parseVisualSpec,
  VISUAL_SPEC_PATCH_KEYS,
  type VisualSpec,
  type VisualSpecPatch,
  visualSpecSchema,
} from '../../../common/visualSpec';
import { patchVisualSpec, useProjectStore } from '../../stores';
import type { TextSource } from '../documents/TextSource';
import { fileSource } from '../documents/TextSource';

/** While it is written, an anchor may be empty. */
const draftSchema = visualSpecSchema.extend({ promptAnchor: z.string() });

export function readVisualSpecDraft(text: string): VisualSpec {
  return parseVisualSpec(parseJson(text), draftSchema);
}

export function writeVisualSpecText(spec: VisualSpec): string {
  return `${JSON.stringify(spec, null, 2)}\n`;
}

/** What a user may change; fails with a text that is no valid spec. */
export function visualSpecPatchFromText(text: string): VisualSpecPatch {
  const { aspectRatio, style, promptAnchor, notes } = parseVisualSpec(parseJson(text));
  return { aspectRatio, style, promptAnchor, notes };
}

/** A form knows its fields: only one that both have changed needs a choice. */
export function mergeVisualSpecs(typed: string, saved: string, found: string): string | undefined {
  try {
    const [mine, before, theirs] = [typed, saved, found].map(readVisualSpecDraft) as Three<VisualSpec>;
    const changed = VISUAL_SPEC_PATCH_KEYS.filter((key) => mine[key] !== before[key]);
    if (changed.some((key) => theirs[key] !== before[key] && theirs[key] !== mine[key])) return undefined;
    const changes = Object.fromEntries(changed.map((key) => [key, mine[key]]));
    return writeVisualSpecText({ ...theirs, ...changes });
  } catch {
    return undefined;
  }
}
type Three<Value> = [Value, Value, Value];

/** The spec as a text to edit. It is kept by patches, which count its revisions; nobody writes its file. */
export function visualSpecSource(projectId: string, path: string): TextSource {
  return {
    ...fileSource(projectFile(projectId, path)),
    merge: mergeVisualSpecs,
    async write(text) {
      const spec = await patchVisualSpec(projectId, visualSpecPatchFromText(text));
      const { activeProject, setVisualSpec } = useProjectStore.getState();
      if (activeProject?.id === projectId) setVisualSpec(spec);
      return writeVisualSpecText(spec);
    },
  };
}
