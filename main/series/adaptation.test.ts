/*
 * Tests how a user's decision on an adaptation proposal changes a short drama, working on real
 * project folders in a fresh home for each test. A helper makes a drama of three episodes and
 * writes the proposal into research.md, from where the tested code reads it back and hashes it.
 * Most tests then apply a decision with that hash and look at the project record, the series bible
 * and the episode folders. Others go through the confirmation tool, with its questions and
 * answers, or replace the function that writes new workspaces in order to watch or disturb the
 * work.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { autoApproveResumeData } from '../../common/chat';
import { renderSeriesBibleMarkdown } from '../../common/series';
import type { AdaptationProposal } from '../../common/series/adaptation';
import { RequestContext } from '../../platform/agents';
import { plainWorkspaceFiles as files, useFreshHome } from '../../tests/projects';
import { getProjectDir, readProjectById, type WorkspaceFiles } from '../projects';
import { createConfirmShortDramaAdaptationTool } from '../tools';
import { applyAdaptationDecision, computeProposalHash, losesWork } from './adaptation';
import { filesOf, makeShortDrama } from './fixtures';

/**
 * Two episodes against the three of the drama, so accepting it drops ep-003.
 */
const proposal: AdaptationProposal = {
  episodeCount: 2,
  genrePlaybookId: 'revenge',
  cutSummary: '删去支线',
  conflicts: [],
  sourceKind: 'novel',
  hasMaterialChanges: true,
};
/**
 * Fits the shared proposal only. A test that proposes other values has to compute its own hash, or
 * its decision is refused as stale.
 */
const proposalHash = computeProposalHash(proposal);
/**
 * Sorted, because the order in which a folder is read is not guaranteed.
 */
const episodeFolders = (id: string) => readdirSync(join(getProjectDir(id), 'episodes')).sort();

// The void keeps the hook from returning anything: vitest would call a returned function as
// clean-up.
beforeEach(() => void useFreshHome());

/** A drama of three episodes made from a novel, with the researcher's proposal. */
async function makeAdaptation(proposed: object = proposal): Promise<string> {
  // Without source material a decision is refused before its hash is even compared.
  const sourceMaterial = { kind: 'novel' as const, fileName: 'book.txt', content: '从前……' };
  const { id } = await makeShortDrama(3, { sourceMaterial });
  propose(id, proposed);
  return id;
}

/**
 * Replaces the whole of research.md, so a second call stands for a researcher who has changed the
 * proposal.
 */
function propose(id: string, proposed: object): void {
  filesOf(id).write(
    'research.md',
    `\`\`\`adaptation-proposal\n${JSON.stringify(proposed, null, 2)}\n\`\`\`\n`,
  );
}

test('the hash stands for the values, not for their layout', () => {
  // The same values with their keys in reverse order; the keys are sorted before hashing, so the
  // hash must not change.
  const turned = Object.fromEntries(Object.entries(proposal).reverse()) as AdaptationProposal;
  expect(computeProposalHash(turned)).toBe(proposalHash);
  expect(computeProposalHash({ ...proposal, cutSummary: '删去主线' })).not.toBe(proposalHash);
});

test('an accepted proposal shortens the series and keeps what was written about the rest', async () => {
  const id = await makeAdaptation();
  const drama = filesOf(id);
  const bible = drama.readJson('series-bible.json');
  // The blanks around the logline are there to be trimmed, as the expectation on the bible shows.
  Object.assign(bible, { logline: ' 归来 ', unresolvedThreads: ['红伞'] });
  Object.assign(bible.episodes[0], { cliffhangerIntent: '门开了', mood: '冷' });
  drama.write('series-bible.json', bible);
  // The page is what the bible yields except for its line ends. It must still pass for a built
  // page and be written anew; otherwise the new genre would not appear in it.
  drama.write('series-bible.md', renderSeriesBibleMarkdown(bible).replaceAll('\n', '\r\n'));
  // ep-002 survives the cut and so stays active. An active episode that went would give way to the
  // first one.
  drama.write('project.json', { ...drama.readJson('project.json'), activeEpisodeId: 'ep-002' });

  const decision = 'accept_recommended';
  const { project } = await applyAdaptationDecision(id, decision, proposalHash, undefined, files);
  // What is answered must be what was saved.
  expect(project).toEqual(await readProjectById(id));
  expect(project).toMatchObject({
    activeEpisodeId: 'ep-002',
    shortDramaProfile: {
      episodeCount: 2,
      genre: '复仇爽剧',
      adaptationDecision: {
        decision,
        proposalHash,
        episodeCount: 2,
        genrePlaybookId: 'revenge',
        genre: '复仇爽剧',
      },
    },
  });
  expect(episodeFolders(id)).toEqual(['ep-001', 'ep-002']);
  expect(drama.readJson('series-bible.json')).toMatchObject({
    logline: '归来',
    genrePlaybookId: 'revenge',
    unresolvedThreads: ['红伞'],
    episodes: [{ id: 'ep-001', cliffhangerIntent: '门开了', mood: '冷' }, { id: 'ep-002' }],
  });
  // The first row of the table of episodes: an empty cell is two blanks between bars, and the
  // cliffhanger has come over from the old bible.
  expect(drama.read('series-bible.md')).toMatch(/复仇爽剧[\s\S]+\| 1 \| EP01 \| {2}\| 门开了 \|/);
});

test('what was written in the episodes that go is kept whole, and named to director and writer', async () => {
  const id = await makeAdaptation();
  const drama = filesOf(id);
  const script = '# EP03\n\n她把红伞留在了船上。';
  // Three places in which somebody may have written: the script, another text beside the canvas,
  // and a document among the assets.
  drama.write('episodes/ep-003/script.md', script);
  drama.write('episodes/ep-003/笔记.md', '结局不要团圆');
  drama.write('episodes/ep-003/assets/documents/人物.txt', '她怕水');
  // Takes the name that the copy of the script would get, so the copy has to find another one.
  drama.write('assets/documents/ep-003-script.md', 'of an earlier change');
  // The resume data is there from the start, so the tool applies the decision without asking
  // first.
  const tool = createConfirmShortDramaAdaptationTool(files);
  const answer = await tool.execute({}, {
    requestContext: new RequestContext([['projectId', id]]),
    agent: { resumeData: { decision: 'accept_recommended', proposalHash } },
  } as never);
  const { textsOfDroppedEpisodes = [] } = answer as { textsOfDroppedEpisodes?: string[] };
  // The order is fixed: the texts beside the canvas come first, sorted by name, then those among
  // the documents.
  expect(textsOfDroppedEpisodes.map((path) => drama.read(path))).toEqual([script, '结局不要团圆', '她怕水']);
  expect(drama.read('assets/documents/ep-003-script.md')).toBe('of an earlier change');
  expect(episodeFolders(id)).toEqual(['ep-001', 'ep-002']);
  const project = await readProjectById(id);
  // The receipt in the project names the same paths, so they can still be found after the tool has
  // answered.
  expect(project?.shortDramaProfile?.adaptationDecision).toMatchObject({ textsOfDroppedEpisodes });
});

test('a page of the bible that holds words of its own stays as it is', async () => {
  const id = await makeAdaptation();
  const drama = filesOf(id);
  // One added sentence is enough to make the page differ from what the bible yields.
  const own = `${drama.read('series-bible.md')}\n女主左手有疤。\n`;
  drama.write('series-bible.md', own);
  await applyAdaptationDecision(id, 'accept_recommended', proposalHash, undefined, files);
  expect(drama.read('series-bible.md')).toBe(own);
  // Only the page is spared; the bible itself is cut to two episodes.
  expect(drama.readJson('series-bible.json').episodes).toHaveLength(2);
});

test('a damaged bible is named, and what the researcher calls the source decides nothing', async () => {
  const proposed = { ...proposal, sourceKind: 'screenplay' as const };
  const id = await makeAdaptation(proposed);
  // The other source kind is part of the hashed values, so the shared hash would be stale here.
  const hash = computeProposalHash(proposed);
  filesOf(id).write('series-bible.json', '{"version":');
  const apply = (decision: 'accept_recommended' | 'keep_existing') =>
    applyAdaptationDecision(id, decision, hash, undefined, files);
  // Accepting needs the old bible to build the new one and fails on reading it. Keeping the
  // settings returns before the bible is read, so the same project can still be decided on below.
  await expect(apply('accept_recommended')).rejects.toThrow('series-bible.json 已损坏');
  expect((await apply('keep_existing')).project.shortDramaProfile).toMatchObject({
    sourceMaterial: { kind: 'novel' },
    adaptationDecision: { decision: 'keep_existing' },
  });
});

test('an override can lengthen the series instead', async () => {
  const id = await makeAdaptation();
  // The hash passed with it is still that of the proposal: the override is laid over the proposal
  // only after the hashes have been compared.
  const override = { episodeCount: 5, genrePlaybookId: 'custom', customGenre: ' 武侠 ' } as const;
  const seenMeanwhile = new Set<string>();
  // Does the real work, but notes before each new workspace which episode folders can be seen.
  const watched: WorkspaceFiles = {
    ...files,
    async writeComposition(...workspace) {
      // Names with a leading dot are passed over, so the set holds only folders that already bear
      // an episode's final name.
      for (const name of episodeFolders(id)) if (!name.startsWith('.')) seenMeanwhile.add(name);
      return files.writeComposition(...workspace);
    },
  };
  const { project } = await applyAdaptationDecision(id, 'apply_override', proposalHash, override, watched);
  // Killed before all are made, the program can start over.
  expect([...seenMeanwhile]).toEqual(['ep-001', 'ep-002', 'ep-003']);
  expect(episodeFolders(id)).toHaveLength(5);
  expect(project.episodes?.map(({ title }) => title)).toEqual(['EP01', 'EP02', 'EP03', 'EP04', 'EP05']);
  expect(project.shortDramaProfile?.genre).toBe('武侠');
  // A new episode starts with nothing but its heading.
  expect(filesOf(id).read('episodes/ep-005/script.md')).toBe('# EP05\n\n');
});

test('settings that stay get a receipt and nothing else', async () => {
  const id = await makeAdaptation();
  const before = await readProjectById(id);
  const decision = 'keep_existing';
  const { project } = await applyAdaptationDecision(id, decision, proposalHash, undefined, files);
  const { adaptationDecision, ...profile } = project.shortDramaProfile!;
  // Exactly three fields: length and genre are recorded only when the settings change. The receipt
  // and the project share one moment.
  expect(adaptationDecision).toEqual({ decision, proposalHash, decidedAt: project.updatedAt });
  // With the receipt taken out and the time of change blanked, the project must equal the one read
  // before.
  expect({ ...project, shortDramaProfile: profile, updatedAt: '' }).toEqual({ ...before, updatedAt: '' });
});

test('the answer to an older proposal changes nothing', async () => {
  const id = await makeAdaptation();
  const before = filesOf(id).read('project.json');
  // Any text that differs from the present hash will do.
  const applied = applyAdaptationDecision(id, 'accept_recommended', 'seen before', undefined, files);
  await expect(applied).rejects.toThrow('stale proposalHash: expected seen before, got ');
  expect(filesOf(id).read('project.json')).toBe(before);
});

test('a failure at the last step leaves the series as it was', async () => {
  // Longer than the drama, so that there are new episodes to make and the replaced function below
  // gets called.
  const longer = { ...proposal, episodeCount: 5 };
  const id = await makeAdaptation(longer);
  const drama = filesOf(id);
  // The text of the bible, and whether its page exists.
  const bible = () => [drama.read('series-bible.json'), drama.has('series-bible.md')];
  // With no page beforehand, undoing must delete the page that was written, not just restore an
  // old text.
  rmSync(join(getProjectDir(id), 'series-bible.md'));
  const before = bible();
  // While the new episodes are made, a folder takes the place of project.json: it cannot be saved any more.
  const hostile = {
    ...files,
    async writeComposition() {
      // Called for more than one new episode, it also has to remove the folder it left the time
      // before, hence recursive.
      rmSync(join(getProjectDir(id), 'project.json'), { recursive: true });
      drama.write('project.json/in-the-way', '');
    },
  };
  const hash = computeProposalHash(longer);
  const applied = applyAdaptationDecision(id, 'accept_recommended', hash, undefined, hostile);
  await expect(applied).rejects.toThrow(/project\.json/);
  expect(bible()).toEqual(before);
  // The folders of the new episodes must be gone as well.
  expect(episodeFolders(id)).toEqual(['ep-001', 'ep-002', 'ep-003']);
});

test('a shorter series that is saved is no failure, whatever keeps the dropped episodes from being deleted', async () => {
  const id = await makeAdaptation();
  // A file now stands where the folder of all episodes was, so there is nothing in it to delete.
  rmSync(join(getProjectDir(id), 'episodes'), { recursive: true });
  filesOf(id).write('episodes', 'a file in the way');
  const applied = applyAdaptationDecision(id, 'accept_recommended', proposalHash, undefined, files);
  expect((await applied).project.episodes).toHaveLength(2);
});

test.each([
  ['episodes/ep-002/script.md', '# EP02\n\n第一场', 'accept_recommended'],
  ['episodes/ep-003/script.md', '# EP03\n\n第一场', undefined],
  ['episodes/ep-003/canvas.json', { nodes: [{ id: 'a' }], edges: [] }, undefined],
  ['episodes/ep-003/assets/images/a.png', '', undefined],
])('with %s, and %j in it, a project that approves by itself answers %s', async (file, content, decision) => {
  const id = await makeAdaptation();
  filesOf(id).write(file, content);
  // With a length of 2 only ep-003 is looked at. Work in ep-002 is therefore no loss, and the
  // first case is accepted; a script, a canvas node or an asset in ep-003 leaves the question to
  // the user. The picture may be empty: what counts is that the assets folder holds something.
  const suspendPayload = { proposalHash, losesWork: await losesWork(id, proposal.episodeCount) };
  const toolName = 'confirm_short_drama_adaptation';
  const answer = decision && { decision, proposalHash };
  expect(autoApproveResumeData({ toolName, suspendPayload })).toEqual(answer);
});

test('the tool asks until the answer fits the proposal of the moment', async () => {
  const id = await makeAdaptation();
  const tool = createConfirmShortDramaAdaptationTool(files);
  const questions: Record<string, string>[] = [];
  // Each call is one run of the tool, and a suspension is merely noted as a question. The project
  // id among the arguments is a wrong one: that of the request context must win.
  const run = (resumeData?: unknown) =>
    tool.execute({ projectId: 'another', message: ' 请看 ' }, {
      requestContext: new RequestContext([['projectId', id]]),
      agent: { resumeData, suspend: async (question: never) => void questions.push(question) },
    } as never);

  await run();
  expect(questions[0]).toEqual({
    message: '请看',
    reason: '短剧改编设定确认',
    proposalHash,
    cutSummary: '删去支线',
    episodeCount: 2,
    genrePlaybookId: 'revenge',
    genre: '复仇爽剧',
    losesWork: false,
  });
  // An answer that does not fit the schema is not thrown but asked again, with the error added.
  await run({ decision: 'maybe', proposalHash });
  expect(questions[1]?.error).toContain('resume schema invalid: ');
  // A project that approves by itself would give the same answer again, without end.
  const toolName = 'confirm_short_drama_adaptation';
  expect(autoApproveResumeData({ toolName, suspendPayload: questions[1] })).toBeUndefined();

  const newer = { ...proposal, cutSummary: '全保留' };
  propose(id, newer);
  // Valid in form, but its hash belongs to the proposal just replaced.
  await run({ decision: 'accept_recommended', proposalHash });
  expect(questions[2]).toMatchObject({ cutSummary: '全保留', error: expect.stringContaining('stale') });
  expect(questions[2]?.message).toBe(`${questions[2]?.error}\n\n请看`);
  // Takes the hash from the latest question, as a user who answers it would.
  const answer = { decision: 'accept_recommended', proposalHash: questions[2]!.proposalHash };
  expect(await run(answer)).toEqual({ ok: true, ...answer, projectId: id });
  // The fitting answer was applied without a fourth question.
  expect(questions).toHaveLength(3);
});
