/*
 * Keeps one persona in module state and renders it as Markdown text for agents. PersonaService
 * hands it over through its default hooks, and describePersona builds the text anew at each call
 * from whatever was given last, without touching the database.
 */
import type { Persona } from '../../common/personas';

let active: Persona | undefined;

/** The agents hear of it from their next prompt on. */
export function giveToAgents(persona: Persona | undefined): void {
  active = persona;
}

/** What agents are told of the persona that the user has chosen for all his projects; nothing without one. */
export function describePersona(): string | undefined {
  if (!active) return undefined;
  const {
    name,
    description,
    personality,
    character = {},
    platformTemplates,
    systemPrompt,
    postPrompt,
  } = active;
  const { tone, customTone, traits, greeting, styleGuide } = personality;
  // Pairs with a missing or blank value drop out, so tone 'custom' without a customTone gives no
  // Tone line. A template without promptPrefix gives its contentStyle alone, with no leading
  // space.
  const facts = [
    ['Tone', tone === 'custom' ? customTone : tone],
    ['Traits', traits.join('、')],
    ['Greeting, only to open a talk with the user', greeting],
    ['Style', styleGuide],
    ['Appearance', character.appearance],
    ['Background', character.background],
    ['Expertise', character.expertise?.join('、')],
    ['Constraints, for every film and text', character.constraints],
    ...platformTemplates.map(({ platform, label, contentStyle, promptPrefix }) => [
      `Content for ${label || platform}`,
      [promptPrefix, contentStyle].filter(Boolean).join(' '),
    ]),
  ].filter(([, value]) => value?.trim());
  return [
    `## Persona: ${name}`,
    'The user has chosen it for all projects: talk and write like this. What he says of this project comes first.',
    systemPrompt,
    description,
    ...facts.map(([what, value]) => `- ${what}: ${value}`),
    postPrompt,
  ]
    .filter((line) => line?.trim())
    .join('\n');
}
