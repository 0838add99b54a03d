/*
 * Checks that a proof is accepted only when its shape, its hashes and its origin fit together. One
 * real file, with the hash of its text and that of another text, serves all the tests; the
 * literals built from it are spread and altered case by case, so none may be changed in place. The
 * tests go from the shape of a single proof, over building one from the disk and choosing one
 * among tool results, to the verdicts on a delegation and on a planning step.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  buildArtifactWriteProof,
  buildRenderSuccessProof,
  buildVerifiedFileChangeProof,
  checkEditDelegationProof,
  isDelegationProof,
  listSuccessfulToolNames,
  selectArtifactWriteProof,
  selectDelegationProof,
  sha256Of,
  verifyArtifactWriteProof,
} from '.';

const folder = mkdtempSync(join(tmpdir(), 'proofs-'));
const file = join(folder, 'script.md');
writeFileSync(file, 'text');
/**
 * Only `now` fits the file on disk; `old` plays the state before an edit, or a proof that no
 * longer matches the file.
 */
const [now, old] = [sha256Of('text'), sha256Of('old')];
const timestamp = '2027-01-01T00:00:00.000Z';

const lint = { kind: 'lint-success', operation: 'lint', timestamp };
/**
 * Edits and renders get their paths in the cases below, since the paths are what those cases vary.
 */
const change = { kind: 'verified-file-change', operation: 'edit', timestamp };
const render = { kind: 'render-success', operation: 'render', renderOutputPath: file, timestamp };
/**
 * The project, run, call id and relative path return in `expected` and `call`, so changing one
 * here alone breaks the planning tests. The 4 bytes are the length of 'text'.
 */
const written = buildArtifactWriteProof({
  operation: 'create',
  absolutePath: file,
  sha256: now,
  artifact: {
    primitiveId: 'viralWriter',
    projectId: 'p1',
    relativePath: 'script.md',
    bytes: 4,
    runId: 'plan-1',
    toolCallId: 'call-1',
    validatorId: 'v',
  },
});
const path = { absolutePath: file, sha256: now };

// An edit needs an earlier hash that differs from the later one, and letter case makes no
// difference: `now` in capitals counts as unchanged. A new file needs no earlier hash. A lint may
// leave out its exit code, but 1 is refused, and so is an artifact with two paths.
test.each([
  [true, { ...change, paths: [{ ...path, beforeSha256: old }] }],
  [false, { ...change, paths: [{ ...path, beforeSha256: now.toUpperCase() }] }],
  [false, { ...change, paths: [path] }],
  [true, { ...change, operation: 'create', paths: [{ ...path, sha256: now.toUpperCase() }] }],
  [false, { ...change, operation: 'create', paths: [{ absolutePath: 'script.md', sha256: now }] }],
  [true, lint],
  [false, { ...lint, lintExitCode: 1 }],
  [true, { ...render, paths: [path] }],
  [false, { ...render, paths: [] }],
  [false, { ...render, renderOutputPath: 'script.md', paths: [{ ...path, absolutePath: 'script.md' }] }],
  [false, { kind: 'structured-no-op', operation: 'no-op', backendExecutionId: 'x', timestamp }],
  [true, written],
  [false, { ...written, paths: [path, path] }],
  [false, { ...written, artifact: { ...written.artifact, bytes: -1 } }],
  [false, { ...written, artifact: { ...written.artifact, episodeId: '' } }],
  [false, null],
])('%s: %j', (isValid, proof) => {
  expect(isDelegationProof(proof)).toBe(isValid);
});

test('files prove a change only when they changed', async () => {
  // `gone` does not exist, and the proof leaves it out instead of failing as a whole.
  const edit = { operation: 'edit' as const, absolutePaths: [file, join(folder, 'gone')] };
  const proof = await buildVerifiedFileChangeProof({ ...edit, beforeSha256ByPath: { [file]: old } });
  expect(proof?.paths).toEqual([{ ...path, beforeSha256: old }]);
  expect(
    await buildVerifiedFileChangeProof({ ...edit, beforeSha256ByPath: { [file]: now } }),
  ).toBeUndefined();
  expect(isDelegationProof(await buildRenderSuccessProof({ absoluteOutputPath: file }))).toBe(true);
  // The output of a render must be a file: a folder that exists yields no proof.
  expect(await buildRenderSuccessProof({ absoluteOutputPath: folder })).toBeUndefined();
});

/**
 * The id is the one that `written` names, so that a planning proof finds its call.
 */
const call = (toolName: string, result: unknown, isError = false) => ({
  ...{ toolName, toolCallId: 'call-1', result },
  isError,
});

test('an edit goes before a passed check, and only tools that prove things count', () => {
  const edited = { ...change, paths: [{ ...path, beforeSha256: old }] };
  // The first lint failed as a call and the render says so in its answer, so neither counts. The
  // read succeeds and is listed, but its proof is ignored, because that tool may not give one. The
  // last lint carries no proof; one is made from its passed state.
  const results = [
    call('zeravuraru_lint', { lintState: 'pass' }, true),
    call('read_file', { delegationProof: edited }),
    // A film that could not even be queued.
    call('zeravuraru_render', { success: false, message: 'The disk is full' }),
    call('zeravuraru_lint', { lintState: 'pass' }),
  ];
  expect(listSuccessfulToolNames(results)).toEqual(['read_file', 'zeravuraru_lint']);
  const proof = selectDelegationProof({ toolResults: results });
  expect(proof?.kind).toBe('lint-success');
  const verdict = checkEditDelegationProof({ proof, text: 'done', toolNames: ['a', 'b'] });
  expect(verdict).toMatchObject({ ok: false, reason: expect.stringContaining('仅有 lint/render 附加验证') });
  const toolResults = [...results, call('zeravuraru_edit', { delegationProof: edited })];
  // The preferred lint proof comes first in the list, yet the edit behind it wins.
  expect(selectDelegationProof({ preferred: lint, toolResults })).toEqual(edited);
  expect(checkEditDelegationProof({ proof: edited, text: '' })).toEqual({ ok: true });
  // The kind of proof that was refused beside the tools `a` and `b` is enough once a render tool
  // is named.
  const rendered = { proof: lint, text: 'done', toolNames: ['zeravuraru_render'] };
  expect(checkEditDelegationProof(rendered)).toEqual({ ok: true });
  expect(selectArtifactWriteProof({ preferred: lint, toolResults })).toBeUndefined();
});

// Blank text counts as none, and even a well-formed planning proof does not complete an edit.
test.each([
  [undefined, ' ', '委派无文本且无可信编辑 proof，不能标记完成。已执行工具：无。'],
  [undefined, 'done', '仅文本不能视为完成'],
  [written, 'done', '哈希无效，不能标记完成。'],
])('a delegation with %j and the text "%s" is not done', (proof, text, reason) => {
  expect(checkEditDelegationProof({ proof, text })).toMatchObject({
    reason: expect.stringContaining(reason),
  });
});

/** A canvas into which a result came after the agent's write. */
const filledLater = {
  ...written,
  artifact: { ...written.artifact, primitiveId: 'assetGraphBuilder' },
  paths: [{ ...path, sha256: old }],
};

/**
 * Passes as it stands; each case below overrides a field or two.
 */
const expected = {
  proof: written as unknown,
  primitiveId: 'viralWriter',
  projectId: 'p1',
  planExecutionId: 'plan-1',
  expectedAbsolutePath: file,
  expectedRelativePath: 'script.md',
  toolResults: [call('commit_plan_artifact', { delegationProof: written })],
  trustedStoredProof: false,
};

// A trusted stored proof needs no matching call. A hash that differs from the disk fails for
// `viralWriter` but passes for `assetGraphBuilder`, whose canvas may change after the write.
test.each([
  [{}, undefined],
  [{ proof: lint }, 'proof 不是有效的 artifact-write'],
  [{ planExecutionId: 'plan-2' }, 'proof.runId 与当前 planExecutionId 不一致'],
  [{ primitiveId: 'researcher' }, 'proof.primitiveId 期望 researcher，实际 viralWriter'],
  [{ expectedAbsolutePath: join(folder, 'x') }, 'proof 绝对路径与规范产物路径不一致'],
  [{ toolResults: [] }, '缺少与 proof.toolCallId 匹配的成功写入工具结果'],
  [{ toolResults: [], trustedStoredProof: true }, undefined],
  [{ proof: { ...written, paths: [{ ...path, sha256: old }] } }, '磁盘文件 hash 与 proof 不一致'],
  [{ primitiveId: 'assetGraphBuilder', proof: filledLater }, undefined],
])('a planning step with %j: %s', async (difference, reason) => {
  const verdict = await verifyArtifactWriteProof({ ...expected, ...difference });
  expect(verdict).toEqual(reason ? { ok: false, reason } : { ok: true });
});
