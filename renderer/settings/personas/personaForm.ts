import type { Persona, PersonaInput } from '../../../common/personas';

/** A persona as the editor holds it: a text that is not there is empty. */
export interface PersonaForm {
  name: string;
  description: string;
  tone: Persona['personality']['tone'];
  /** Has no field: it goes through as it came. */
  customTone: string;
  traits: string[];
  /** Typed, but not yet added. */
  traitInput: string;
  greeting: string;
  styleGuide: string;
  appearance: string;
  background: string;
  expertise: string[];
  expertiseInput: string;
  constraints: string;
  platformTemplates: Persona['platformTemplates'];
}

const NOBODY: Pick<Persona, 'name' | 'personality' | 'platformTemplates'> = {
  name: '',
  personality: { tone: 'professional', traits: [] },
  platformTemplates: [],
};

export function toPersonaForm(persona: Persona = NOBODY): PersonaForm {
  const { personality, character = {} } = persona;
  return {
    name: persona.name,
    description: persona.description ?? '',
    tone: personality.tone,
    customTone: personality.customTone ?? '',
    traits: personality.traits,
    traitInput: '',
    greeting: personality.greeting ?? '',
    styleGuide: personality.styleGuide ?? '',
    appearance: character.appearance ?? '',
    background: character.background ?? '',
    expertise: character.expertise ?? [],
    expertiseInput: '',
    constraints: character.constraints ?? '',
    platformTemplates: persona.platformTemplates ?? [],
  };
}

/** With the tags that were typed last: who saves means them, too. */
export function withTypedTags(form: PersonaForm): PersonaForm {
  const traits = withTag(form.traits, form.traitInput);
  const expertise = withTag(form.expertise, form.expertiseInput);
  return { ...form, traits, traitInput: '', expertise, expertiseInput: '' };
}

/** The same list when the tag is blank or there already. */
export function withTag(tags: string[], typed: string): string[] {
  const tag = typed.trim();
  return !tag || tags.includes(tag) ? tags : [...tags, tag];
}

/** What to send: a field without a value clears the stored one. */
export function toPersonaContent(form: PersonaForm): PersonaInput {
  return {
    name: form.name,
    description: form.description || undefined,
    personality: {
      tone: form.tone,
      traits: form.traits,
      customTone: form.customTone || undefined,
      greeting: form.greeting || undefined,
      styleGuide: form.styleGuide || undefined,
    },
    character: {
      appearance: form.appearance || undefined,
      background: form.background || undefined,
      expertise: form.expertise.length > 0 ? form.expertise : undefined,
      constraints: form.constraints || undefined,
    },
    platformTemplates: form.platformTemplates,
  };
}
