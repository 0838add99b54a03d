import { z } from 'zod';

/** A script as slide decks and handouts are made from it. */
export const deliverableScriptSchema = z.object({
  title: z.string(),
  sections: z.array(
    z.object({
      title: z.string(),
      /** What is said. */
      narration: z.string(),
      /** Describes a picture for the section. */
      imagePrompt: z.string().default(''),
      /** The lines of its slide. */
      slideContent: z.array(z.string()),
    }),
  ),
});
export type DeliverableScript = z.infer<typeof deliverableScriptSchema>;
export type DeliverableSection = DeliverableScript['sections'][number];
