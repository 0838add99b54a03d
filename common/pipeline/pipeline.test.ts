/*
 * Checks the stage lookups, the names of agents and the reference to a project's editing backend,
 * mostly where a kind hides or lacks a stage or a name is unknown.
 */
import { expect, test } from 'vitest';
import {
  findStageByAgentId,
  findStageByStageId,
  getDownstreamStageIds,
  getPipelineStages,
  getShownPipelineStages,
  isSubAgentToolName,
  normalizeAgentId,
  stepIdToStageId,
  toEditingBackendProjectRef,
} from '.';

test.each([
  ['script', 'article', ['storyboard', 'assets-prompts', 'assets', 'publish']],
  ['4-prompts', undefined, ['assets', 'video-synthesis', 'publish']],
  ['nothing', 'free', []],
])('after %s of %s come %j', (id, kind, stages) => {
  // Hidden stages count too: the storyboard follows an article's script. "4-prompts" is a step id,
  // and no kind means video.
  expect(getDownstreamStageIds(id, kind)).toEqual(stages);
});

test('looking up stages', () => {
  expect(findStageByStageId('video-synthesis', 'article')).toBeUndefined();
  // An unknown kind yields the very same array as video, hence toBe.
  expect(getPipelineStages('slides')).toBe(getPipelineStages('video'));
  expect(getShownPipelineStages('article').map((stage) => stage.stageId)).not.toContain('storyboard');
  expect(findStageByAgentId('viral-writer')?.stageId).toBe('script');
  expect([stepIdToStageId('6-publish'), stepIdToStageId('publish')]).toEqual(['publish', 'publish']);
});

test('agents by any of their names', () => {
  // "constructor" is inherited by every object, so only a lookup of own keys sends it to the
  // fallback.
  expect(['textGenerator', 'asset-generator', 'constructor'].map(normalizeAgentId)).toEqual([
    'prompt-master',
    'researcher',
    'researcher',
  ]);
  const delegations = ['agent-viralWriter', 'agent-orchestrator', 'asset-generator', 'researcher'];
  // The prefix is optional, so a bare "researcher" counts as well.
  expect(delegations.map(isSubAgentToolName)).toEqual([true, false, false, true]);
});

test('a project without id or slug has no editing backend', () => {
  expect(() => toEditingBackendProjectRef({})).toThrow('Project id or slug is required');
});
