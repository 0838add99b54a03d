import { isAbsolute } from 'node:path';
import { z } from 'zod';

const filled = z.string().min(1);
const sha256 = z.string().regex(/^[0-9a-f]{64}$/i);
const absolutePath = z.string().refine(isAbsolute);

const provedFileSchema = z.object({
  absolutePath,
  sha256,
  /** Of the file before the change; absent when there was none. */
  beforeSha256: sha256.optional(),
});

const artifactSchema = z.object({
  primitiveId: filled,
  projectId: filled,
  episodeId: filled.optional(),
  /** Relative to the project folder, with forward slashes. */
  relativePath: filled,
  bytes: z.number().min(0),
  /** The plan execution in which the file was written. */
  runId: filled,
  toolCallId: filled,
  /** What accepted the content. */
  validatorId: filled,
  validatedAt: filled,
});

const common = {
  paths: z.array(provedFileSchema).optional(),
  backendExecutionId: z.string().optional(),
  lintExitCode: z.number().optional(),
  renderOutputPath: z.string().optional(),
  conclusion: z.string().optional(),
  timestamp: z.string(),
};

const fileChangeSchema = z
  .object({
    ...common,
    kind: z.literal('verified-file-change'),
    operation: z.enum(['edit', 'create']),
    paths: z.array(provedFileSchema).min(1),
  })
  .refine(({ operation, paths }) =>
    operation === 'create'
      ? paths.every(({ beforeSha256 }) => beforeSha256 === undefined)
      : paths.some((file) => file.beforeSha256 && !isSameHash(file.beforeSha256, file.sha256)),
  );

const lintSchema = z.object({
  ...common,
  kind: z.literal('lint-success'),
  operation: z.literal('lint'),
  lintExitCode: z.literal(0).optional(),
});

const renderSchema = z
  .object({
    ...common,
    kind: z.literal('render-success'),
    operation: z.literal('render'),
    renderOutputPath: absolutePath,
    paths: z.array(provedFileSchema),
  })
  .refine(({ paths, renderOutputPath }) => paths.some((file) => file.absolutePath === renderOutputPath));

const noOpSchema = z.object({
  ...common,
  kind: z.literal('structured-no-op'),
  operation: z.literal('no-op'),
  backendExecutionId: z.string(),
  conclusion: z.string(),
});

const artifactWriteSchema = z.object({
  ...common,
  kind: z.literal('artifact-write'),
  operation: z.enum(['create', 'replace', 'append', 'patch', 'repair']),
  paths: z.tuple([provedFileSchema]),
  artifact: artifactSchema,
});

const proofSchema = z.union([fileChangeSchema, lintSchema, renderSchema, noOpSchema, artifactWriteSchema]);

export type ProvedFile = z.infer<typeof provedFileSchema>;
export type ArtifactWriteProof = z.infer<typeof artifactWriteSchema>;

/**
 * Evidence that a tool call left something on the disk. A delegated step counts as done because of its proof, never
 * because an agent says so.
 */
export type DelegationProof = z.infer<typeof proofSchema>;

export function isDelegationProof(value: unknown): value is DelegationProof {
  return proofSchema.safeParse(value).success;
}

/** The proofs by which a video edit counts as done. */
export function isEditProof(value: unknown): value is DelegationProof {
  return (
    isDelegationProof(value) && (value.kind === 'verified-file-change' || value.kind === 'structured-no-op')
  );
}

export function isArtifactWriteProof(value: unknown): value is ArtifactWriteProof {
  return artifactWriteSchema.safeParse(value).success;
}

export function isSameHash(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}
