import { z } from 'zod';

export const PERSONA_TONES = ['professional', 'casual', 'warm', 'humorous', 'sharp', 'custom'] as const;
export type PersonaTone = (typeof PERSONA_TONES)[number];

export const PERSONA_PLATFORMS = [
  'douyin',
  'bilibili',
  'xiaohongshu',
  'youtube',
  'wechat',
  'custom',
] as const;

const personality = z.object({
  tone: z.enum(PERSONA_TONES),
  customTone: z.string().optional(),
  traits: z.array(z.string()),
  greeting: z.string().optional(),
  styleGuide: z.string().optional(),
});

const character = z.object({
  appearance: z.string().optional(),
  background: z.string().optional(),
  expertise: z.array(z.string()).optional(),
  constraints: z.string().optional(),
});

const platformTemplate = z.object({
  platform: z.enum(PERSONA_PLATFORMS),
  label: z.string(),
  contentStyle: z.string(),
  promptPrefix: z.string().optional(),
});

/** What a persona is made of when it is created, changed or imported. Other keys are refused. */
export const personaInputSchema = z.strictObject({
  name: z.string().min(1),
  description: z.string().optional(),
  personality,
  character: character.default({}),
  platformTemplates: z.array(platformTemplate).default([]),
  systemPrompt: z.string().optional(),
  postPrompt: z.string().optional(),
});

export type PersonaInput = z.output<typeof personaInputSchema>;

/** A stored persona without its id and times, as it is shown and exported. */
export type Persona = Omit<PersonaInput, 'character'> & Partial<Pick<PersonaInput, 'character'>>;

/** New fields of a persona; those of `personality` and `character` join the present ones. */
export type PersonaPatch = Partial<Omit<Persona, 'personality'>> & {
  personality?: Partial<Persona['personality']>;
};

export interface PersonaSummary {
  id: string;
  name: string;
  description: string;
  tone: PersonaTone;
  traits: string[];
  isDefault: boolean;
  version: string;
  /** Milliseconds since the epoch. */
  updatedAt: number;
}
