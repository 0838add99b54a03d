import { create } from 'zustand';
import type { LightOfPlace } from '../../../stores';

/** The prompts that the user has written for places, by project, place and time. No file keeps them: they last as long as the window. */
const useTypedPrompts = create<{ prompts: Readonly<Record<string, string | undefined>> }>(() => ({
  prompts: {},
}));

export function keyOfLight([location, variant]: LightOfPlace): string {
  return `${location.id}:${variant.id}`;
}

export function usePlacePrompts(projectId: string) {
  const { prompts } = useTypedPrompts();
  const keyOf = (light: LightOfPlace) => `${projectId}/${keyOfLight(light)}`;
  return {
    /** Nothing where the built one holds; an emptied one is "". */
    typedFor: (light: LightOfPlace) => prompts[keyOf(light)],
    type: (light: LightOfPlace, prompt: string | undefined) =>
      useTypedPrompts.setState((state) => ({ prompts: { ...state.prompts, [keyOf(light)]: prompt } })),
  };
}
