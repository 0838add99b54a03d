/*
 * Defines the shape of an editing plan once, as a schema that checks unknown input, and derives
 * the types from it so that both stay in step.
 */
import { z } from 'zod';

/**
 * A plan without any need or any operation is refused, as is an empty project id.
 */
export const editingPlanSchema = z.object({
  projectId: z.string().min(1),
  capabilityNeeds: z
    .array(
      z.enum([
        'compose-html',
        'render-video',
        'captions-readable',
        'cards-overlay',
        'timeline-nle',
        'color-grade',
      ]),
    )
    .min(1),
  operations: z
    .array(
      z.object({
        kind: z.enum([
          'apply-captions',
          'apply-cards',
          'patch-timeline',
          'sync-beats',
          'render-final',
          'collect-outputs',
        ]),
        targetRefs: z.array(z.string()).optional(),
        params: z.record(z.string(), z.unknown()).optional(),
      }),
    )
    .min(1),
  nodeRefs: z.array(z.string()).optional(),
  metadata: z.record(z.string(), z.unknown()).optional(),
});

/** What an agent wants done to a film, whichever program does it. */
export type EditingPlan = z.infer<typeof editingPlanSchema>;
/**
 * A value added to the enum above widens this type too.
 */
export type EditingCapability = EditingPlan['capabilityNeeds'][number];
