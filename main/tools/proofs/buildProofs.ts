import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { TrustedCanvasScope } from '../context/trustedCanvasScope';
import {
  type ArtifactWriteProof,
  type DelegationProof,
  isSameHash,
  type ProvedFile,
} from './DelegationProof';

export function sha256Of(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** Read in pieces: a rendered film may be larger than the memory. */
export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path)) hash.update(chunk);
  return hash.digest('hex');
}

/** Nothing for what is no regular file, and for one that cannot be read. */
export async function hashFileIfExists(path: string): Promise<string | undefined> {
  try {
    return (await stat(path)).isFile() ? await sha256File(path) : undefined;
  } catch {
    return undefined;
  }
}

const now = () => new Date().toISOString();

/** Proves the files that were changed ("edit") or that are new ("create"); nothing when there is none. */
export async function buildVerifiedFileChangeProof(change: {
  operation: 'edit' | 'create';
  absolutePaths: string[];
  /** The hashes from before the change, of the files that existed. */
  beforeSha256ByPath?: Record<string, string | undefined>;
  backendExecutionId?: string;
}): Promise<DelegationProof | undefined> {
  const { operation, absolutePaths, beforeSha256ByPath = {}, backendExecutionId } = change;
  const paths: ProvedFile[] = [];
  for (const absolutePath of absolutePaths) {
    const sha256 = await hashFileIfExists(absolutePath);
    const beforeSha256 = beforeSha256ByPath[absolutePath];
    if (!sha256) continue;
    if (operation === 'create' && !beforeSha256) paths.push({ absolutePath, sha256 });
    if (operation === 'edit' && beforeSha256 && !isSameHash(beforeSha256, sha256)) {
      paths.push({ absolutePath, sha256, beforeSha256 });
    }
  }
  if (paths.length === 0) return undefined;
  return { kind: 'verified-file-change', operation, paths, backendExecutionId, timestamp: now() };
}

/** Nothing when the rendered file is not there. */
export async function buildRenderSuccessProof(render: {
  absoluteOutputPath: string;
  backendExecutionId?: string;
}): Promise<DelegationProof | undefined> {
  const { absoluteOutputPath, backendExecutionId } = render;
  const sha256 = await hashFileIfExists(absoluteOutputPath);
  if (!sha256) return undefined;
  return {
    kind: 'render-success',
    operation: 'render',
    paths: [{ absolutePath: absoluteOutputPath, sha256 }],
    renderOutputPath: absoluteOutputPath,
    backendExecutionId,
    timestamp: now(),
  };
}

export function buildArtifactWriteProof(write: {
  operation: ArtifactWriteProof['operation'];
  absolutePath: string;
  sha256: string;
  beforeSha256?: string;
  artifact: Omit<ArtifactWriteProof['artifact'], 'validatedAt'>;
}): ArtifactWriteProof {
  const { operation, absolutePath, sha256, beforeSha256, artifact } = write;
  const timestamp = now();
  return {
    kind: 'artifact-write',
    operation,
    paths: [{ absolutePath, sha256, ...(beforeSha256 && { beforeSha256 }) }],
    artifact: { ...artifact, validatedAt: timestamp },
    timestamp,
  };
}

/** Proves a write of the canvas that has just succeeded; nothing outside of planning, and when the write changed nothing. */
export async function buildPlanningCanvasProof(write: {
  scope: TrustedCanvasScope;
  operation: ArtifactWriteProof['operation'];
  beforeSha256?: string;
}): Promise<ArtifactWriteProof | undefined> {
  const { scope, operation, beforeSha256 } = write;
  const { projectId, episodeId, absolutePath, relativePath, planExecutionId, toolCallId } = scope;
  if (!scope.proofRequired) return undefined;
  if (!planExecutionId || !toolCallId) throw new Error('规划期 canvas proof 缺少可信执行身份');
  const sha256 = await sha256File(absolutePath);
  if (sha256 === beforeSha256) return undefined;
  return buildArtifactWriteProof({
    operation,
    absolutePath,
    sha256,
    beforeSha256,
    artifact: {
      primitiveId: 'assetGraphBuilder',
      projectId,
      ...(episodeId && { episodeId }),
      relativePath,
      bytes: (await stat(absolutePath)).size,
      runId: planExecutionId,
      toolCallId,
      validatorId: 'validateCanvasDoc',
    },
  });
}
