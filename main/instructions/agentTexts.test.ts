/*
 * Checks the markdown texts that agents read against the program they describe. On loading, it
 * collects the instruction and skill texts, the source code and the known names; the tests then
 * pull names out of the texts with patterns and expect no unknown ones. Further tests feed the
 * shown examples to the program's own validators and parsers, and compare caption fonts with the
 * shipped manifest. A failure usually means that a text and the code have drifted apart.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { parseVudeziBriefText } from '../../common/breakdown';
import { getAgentDefinition } from '../../common/instructions';
import { PIPELINE_KIND_DEFINITIONS } from '../../common/pipeline';
import { parseAdaptationProposal } from '../../common/series/adaptation';
import { createWorkspace, SKILL_TOOL_IDS } from '../../platform/agents';
import { BROWSER_TOOLS } from '../../platform/browser-control/server/createToolServer';
import { validatePlanArtifactContent } from '../projects';
import { TOOL_IDS } from '../tools';

// Agents do what their texts say. A tool, a field, a file or a skill that has another name by now, or none, makes
// them fail in front of the user, so each name in the texts must be known to the program.

const root = join(import.meta.dirname, '../..');
const SKILLS_FOLDER = join(root, 'resources/skills');

/**
 * Goes through subfolders too; folders themselves are dropped, and parentPath gives the full path
 * of a nested file.
 */
function listFiles(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
}

const read = (file: string) => readFileSync(file, 'utf8');
const skillFiles = listFiles(SKILLS_FOLDER);
/**
 * Paths are cut to begin below the root, so a failure names something like
 * resources/skills/x/y.md.
 */
const markdown = (files: string[]) =>
  files
    .filter((file) => file.endsWith('.md'))
    .map((file) => ({ file: file.slice(root.length + 1), text: read(file) }));
const instructions = markdown(
  ['agents', 'shared'].flatMap((name) => listFiles(join(root, 'resources/instructions', name))),
);
const texts = [...instructions, ...markdown(skillFiles)];

/**
 * Tests, benches and declaration files stay out. Otherwise the word lists in this very test would
 * count as source and make their own entries known.
 */
const source = ['bridge', 'common', 'main', 'platform']
  .flatMap((folder) => listFiles(join(root, folder)))
  .filter((file) => /(?<!\.test|\.bench|\.d)\.ts$/.test(file))
  .map(read)
  .join('\n');

const list = (words: string) => words.split(/\s+/).filter(Boolean);
/**
 * Names of tools that an agent can really call, taken from the constants and definitions the
 * program uses, so a renamed tool changes this set at once.
 */
const tools = new Set<string>([
  ...Object.values(TOOL_IDS),
  ...Object.values(SKILL_TOOL_IDS),
  ...BROWSER_TOOLS.map(({ name }) => name),
]);

/** What agents hand to each other in prompts, planning documents and skills: the program itself never reads it. */
const AGENTS_OWN_WORDS = list(`
  canvas_json_path canvas_json topic_doc research_doc writer_doc storyboard_doc assets_prompts_doc final_cut_doc
  asset_references append_mode workflow_id platform_profile product_urls publish_platform competitor_refs
  platform_research_required tvc_research_required tvc_goal tvc_duration tvc_aspect_ratio tvc_tone tvc_profile
  research_brief writer_output writer_handoff content_goal aspect_ratio style_reference product_or_subject key_points
  selected_direction emotional_beat character_dialogue narrator_plus_characters narrator_only music_led
  logline_guidance beat_template videoPrompt intent OS fontFamily playsinline zeravuraru_ stronger-hook
`);
/** What skills bring besides their texts: example films, canvases and playbooks. */
const examples = skillFiles
  .filter((file) => !file.endsWith('.md'))
  .map(read)
  .join('\n');
/**
 * Takes JSON keys directly followed by a colon: "fps": 30 makes fps a known field.
 */
const fieldsOfExamples = [...examples.matchAll(/"(\w+)":/g)].map(([, name = '']) => name);

// An operation of the tool "ffmpeg", spelt like a tool.
const known = new Set(['add_audio', ...tools, ...AGENTS_OWN_WORDS, ...fieldsOfExamples]);
/**
 * Whole words, not parts of them: a source with nodeId makes nodeId known, but not node.
 */
const sourceWords = new Set(`${source}\n${examples}`.match(/\w+/g));

/**
 * The closing fence must be indented like the opening one, which the back reference ensures, so an
 * indented block within a list is removed as a whole.
 */
const withoutCodeBlocks = (text: string) => text.replace(/^( *)```[\s\S]*?^\1```/gm, '');

/** What stands in backticks, word by word. */
function codeWords(text: string): string[] {
  // Spans end on their own line, and words start with a letter: `canvas.json` gives canvas and
  // json, while a bare number gives nothing.
  return [...withoutCodeBlocks(text).matchAll(/`([^`\n]+)`/g)].flatMap(
    ([, code = '']) => code.match(/[A-Za-z]\w*/g) ?? [],
  );
}

/**
 * Gives one entry for each unknown name with its file, so that an expected empty list shows all
 * strays at once when it fails. A name used twice in a file is listed twice.
 */
function namesNotIn(
  places: typeof texts,
  names: (text: string) => string[],
  isKnown: (name: string) => boolean,
): string[] {
  return places.flatMap(({ file, text }) => {
    const unknown = names(text).filter((name) => !isKnown(name));
    return unknown.map((name) => `${file}: ${name}`);
  });
}

// Two passes over the same words. The first is lenient and accepts a word that occurs in the
// source or the examples; the second is strict, but looks only at names spelt like tools.
test('tools, arguments and fields exist', () => {
  const isWord = (word: string) => known.has(word) || sourceWords.has(word);
  expect(namesNotIn(texts, codeWords, isWord)).toEqual([]);
  // The source may still speak of a tool that is gone.
  const calls = (text: string) => codeWords(text).filter((word) => /^[a-z]+(_[a-z0-9]+)+$/.test(word));
  // Spelt like a tool means lower case with at least one underscore: add_audio is checked here,
  // nodeId is not. A new word of this shape that agents use among themselves belongs in
  // AGENTS_OWN_WORDS.
  expect(namesNotIn(texts, calls, (word) => known.has(word))).toEqual([]);
});

/**
 * Must match the skills folder exactly. Whoever adds, renames or removes a skill changes this list
 * as well.
 */
const SKILLS = list(`
  video-editing zeravurarus embedded-captions talking-head-recut motion-graphics general-video ffmpeg-skill
  prompt-master-skill short-drama-skill react-flow-skill browser-control-skill
`);

// Stages may name no skill, hence the empty default. The folder may hold more skills than the
// stages want, but not fewer.
test('every skill that a stage opens with ships with the program', () => {
  const stages = Object.values(PIPELINE_KIND_DEFINITIONS).flatMap((kind) => kind.stages);
  const wanted = stages.flatMap(({ defaultSkillDocIds = [] }) => defaultSkillDocIds);
  expect(readdirSync('resources/skills')).toEqual(expect.arrayContaining(wanted));
});

test('skills, references and project files exist', async () => {
  const skills = createWorkspace({
    filesystem: () => Promise.reject(new Error('no project')),
    skillLocations: [SKILLS_FOLDER],
    search: { k1: 1.5, b: 0.75, minTokenLength: 1, tokenize: (text) => [text] },
    fileTools: {},
  });
  await skills.init();
  for (const name of SKILLS) {
    expect(await skills.skills.get(name)).toMatchObject({ id: name, name, description: /./ });
  }
  // Compared both ways: a folder that is not listed fails just like a listed skill that has no
  // folder. Sorting makes the order of the list irrelevant.
  expect(readdirSync(SKILLS_FOLDER).sort()).toEqual(SKILLS.toSorted());

  // In quotes stand skills, phases, modes: a skill with a wrong letter is none of them.
  const ids = (text: string) =>
    [...withoutCodeBlocks(text).matchAll(/"([a-z]+(?:-[a-z]+)+)"/g)].map(([, id = '']) => id);
  // Besides skills and known names, an id passes if it occurs anywhere in the source text, since
  // phases and modes are plain strings there.
  const isId = (id: string) => SKILLS.includes(id) || known.has(id) || source.includes(id);
  expect(namesNotIn(texts, ids, isId)).toEqual([]);

  const references = new Set(skillFiles.map((file) => basename(file)));
  // Looks at the whole text, code blocks included, and takes the last part of a path:
  // references/beats.md gives beats.md.
  const files = (text: string) => text.match(/[\w-]+\.(?:md|json|html|css)\b/g) ?? [];
  const isFile = (name: string) => references.has(name) || known.has(name) || source.includes(name);
  expect(namesNotIn(texts, files, isFile)).toEqual([]);
  // A path within a skill must lead there, not only name a file that another skill has.
  const paths = (text: string) => text.match(/\b(?:references|examples)\/[\w./-]+\.\w+/g) ?? [];
  const isInSkill = (path: string) => skillFiles.some((file) => file.endsWith(`/${path}`));
  expect(namesNotIn(texts, paths, isInSkill)).toEqual([]);
});

/** The example in an agent's own text. */
function exampleOf(id: 'prompt-master' | 'asset-graph-builder'): string {
  // Takes the first fenced block that names a language and starts at the beginning of a line,
  // without its fences. With no such block the result is an empty text.
  return (
    /^```\w+\n([\s\S]*?)^```/m.exec(read(join(root, `resources/instructions/agents/${id}.md`)))?.[1] ?? ''
  );
}

test('the program accepts the examples that agents are shown', () => {
  for (const id of ['prompt-master', 'asset-graph-builder'] as const) {
    const context = { projectType: 'info-feed', aspectRatio: '9:16' };
    // The validator knows the two artifacts by other keys than the ids of the agents that write
    // them.
    const key = id === 'prompt-master' ? 'promptMaster' : 'assetGraphBuilder';
    expect(validatePlanArtifactContent(key, exampleOf(id), context)).toEqual({ ok: true });
  }
  const brief = getAgentDefinition('video-vudezi-brief').defaultInstructions;
  // Cuts from the first line that starts with a brace to the next line that starts with a closing
  // one; the inner braces of the example must therefore stay indented.
  expect(parseVudeziBriefText(/^{[\s\S]*?^}/m.exec(brief)?.[0] ?? '').beats).toHaveLength(2);
  const researcher = getAgentDefinition('researcher').defaultInstructions;
  expect(parseAdaptationProposal(researcher)).toMatchObject({ sourceKind: 'novel' });
});

test('every caption font is in the set that ships with the program', () => {
  interface Font {
    fontId: string;
    familyName: string;
    weights: { weight: number }[];
  }
  const { fonts }: { fonts: Font[] } = JSON.parse(read(join(root, 'resources/fonts/manifest.json')));
  // One line for each weight of a font, in the form "id | family | weight", so that a table row
  // can be compared as text.
  const shipped = fonts.flatMap(({ fontId, familyName, weights }) =>
    weights.map(({ weight }) => `${fontId} | ${familyName} | ${weight}`),
  );
  // Rows of the table are known by their colour, a # with six characters, which leaves out heading
  // and rule. The fixed count below keeps the loop from passing on an empty list.
  const rows = read(join(root, 'resources/instructions/shared/editing-fonts.md')).match(/^\|.*#\w{6}.*$/gm);
  expect(rows).toHaveLength(12);
  // Split at the bars, the third to fifth columns must be font id, family and weight. Moving
  // columns in the markdown table breaks this comparison.
  for (const row of rows ?? []) expect(shipped).toContain(row.split(' | ').slice(2, 5).join(' | '));
});
