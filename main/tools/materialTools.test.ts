/*
 * Runs the tools that handle decks, speech, sound, PDFs, fonts and beats against real files in a
 * fresh home with one project. Most tests put a file in place, call the tool as an agent would,
 * and then open what was written instead of relying on the answer alone. Several build on their
 * own earlier steps, such as a model that is missing first and written later, so the order of
 * lines within a test matters.
 */
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { PDFDocument } from 'pdf-lib';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { openDatabase } from '../../platform/database';
import { app } from '../../platform/desktop';
import { callTool } from '../../tests/callTool';
import { clip, tone } from '../../tests/doubles';
import { writeSpeechModel } from '../../tests/doubles/speechModel';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { fontCatalogService, startCompositions } from '../compositions';
import { runFfmpeg } from '../media';
import { getProjectDir } from '../projects';
import { updateSettings } from '../settings';
import { createAnalyzeAudioBeatsTool } from './analyzeAudioBeatsTool';
import { createGeneratePptTool } from './generatePptTool';
import { createGetAudioDurationTool } from './getAudioDurationTool';
import { createMaterializeProjectFontsTool } from './materializeProjectFontsTool';
import { createPatchZeravuraruTimelineTool } from './patchZeravuraruTimelineTool';
import { createPdfToImagesTool } from './pdfToImagesTool';
import { createWorkspaceReadFileTool } from './readFileTool';
import { buildDeck } from './slides/buildDeck';
import { createSnapTimesToBeatsTool } from './snapTimesToBeatsTool';
import { createSpeechToTextTool } from './speechToTextTool';

const projectId = 'p1';
let home: string;
// A new home each time keeps files and settings of one test out of the next.
beforeEach(async () => {
  home = useFreshHome();
  await makeProject();
});

test('a deck has a title slide and one slide a section, in three layouts by turns', async () => {
  const long = 'At length '.repeat(30);
  // Five points a section, one more than a slide shows, and a narration of two lines.
  const section = (title: string, more = {}) => {
    const points = ['1st', '2nd', '3rd', '4th', '5th'];
    return { title, slideContent: points, narration: `Said: ${title}.\n${long}`, ...more };
  };
  const sections = [...'ABCDEFGHIJ'].map((name) => section(`Part ${name}`));
  // The slash, the colon and the control character each become a hyphen in the file's name. On the
  // cover the slash and the colon stay, and only the control character goes.
  const title = 'Tea / Milk: a story\u0000';
  const made = await callTool(createGeneratePptTool(), { projectId, title, sections });
  const filePath = join(getProjectDir(projectId), 'Tea - Milk- a story-.pptx');
  expect(made).toEqual({ success: true, filePath, slideCount: 11 });

  // A .pptx is a zip archive of XML files, so its slides can be read without an office program.
  const files = unzipSync(readFileSync(filePath));
  const textOf = (number: number) => {
    const slide = strFromU8(files[`ppt/slides/slide${number}.xml`]!);
    return [...slide.matchAll(/<a:t>([^<]*)/g)].map(([, text]) => text);
  };
  expect(textOf(1)).toEqual(expect.arrayContaining(['Tea / Milk: a story', 'Part A', 'Part D', '4']));
  // The printed number counts the cover, so the first section bears 02.
  expect(textOf(2)).toEqual(expect.arrayContaining(['Part A', '4th', '02']));
  expect(textOf(3)).toEqual(expect.arrayContaining(['Part B', '4th', '03']));
  expect(textOf(4)).toEqual(expect.arrayContaining(['Part C', '04']));
  // The audience never reads what is said: that is in the notes, on pages as wide as their text.
  expect([2, 3, 4].flatMap(textOf).join()).not.toContain('Said');
  // Each line of the narration becomes a paragraph of its own. The "<" right after "Part A." shows
  // that the first one ends there.
  const notes = strFromU8(files['ppt/notesSlides/notesSlide2.xml']!);
  expect(notes.match(/<a:p>.*?<\/a:p>/gs)!.slice(0, 2)).toEqual([
    expect.stringContaining('Said: Part A.<'),
    expect.stringContaining(long.trim()),
  ]);
  // In the format's units, 914400 to the inch, this is a page of 7.5 by 10 inches.
  expect(strFromU8(files['ppt/presentation.xml']!)).toContain('<p:notesSz cx="6858000" cy="9144000"/>');
  // Compares whole pieces of text, not parts of them: the fifth point has been left out.
  expect([2, 3, 4, 5].flatMap(textOf)).not.toContain('5th');
});

test('Arabic and Hebrew begin at the right, also in a list of several languages', async () => {
  const sections = [{ title: 'שלום Tessaloom', slideContent: ['مرحبا', 'Hello', '你好'] }];
  const { filePath } = await callTool(createGeneratePptTool(), { projectId, title: 'Tea', sections });
  const slide = strFromU8(unzipSync(readFileSync(filePath))['ppt/slides/slide2.xml']!);
  // Finds the text that follows each paragraph set from right to left. The title counts although
  // it ends in Latin letters, while "Hello" and the Chinese line must be missing.
  const fromRight = [...slide.matchAll(/<a:pPr rtl="1"\s+algn="r".*?<a:t>([^<]*)/g)].map(([, text]) => text);
  expect(fromRight).toEqual(['שלום Tessaloom', 'مرحبا']);
});

test('a deck that is made again leaves the one that the user has corrected', async () => {
  const deck = { projectId, title: 'Tea', sections: [{ title: 'A' }] };
  const { filePath } = await callTool(createGeneratePptTool(), deck);
  // Stands for the user's own work; any overwriting would show in the last line of the test.
  writeFileSync(filePath, 'corrected');
  const again = await callTool(createGeneratePptTool(), deck);
  expect(again.filePath).toBe(join(getProjectDir(projectId), 'Tea (2).pptx'));
  expect(readFileSync(filePath, 'utf8')).toBe('corrected');
});

// Names that would lead out of the folder if they were joined to a path as they are.
test.each(['..', 'a/../../b', '. .'])('a deck of the project "%s" stays among the projects', async (name) => {
  const sections = [{ title: 'A' }];
  const { filePath } = await callTool(createGeneratePptTool(), { projectId: name, title: '..', sections });
  // Exactly one folder may lie between "projects" and the file. The title ".." leaves nothing
  // usable, hence the fallback name.
  expect(filePath).toMatch(/^.*\/\.tessaloom\/projects\/[^/]+\/presentation\.pptx$/);
  expect(existsSync(filePath)).toBe(true);
});

test('speech becomes text, words and subtitles in the project', async () => {
  // The input is spread last, so a test can replace the default audioPath.
  const listen = (input: object) => callTool(createSpeechToTextTool(), { audioPath: 'a.wav', ...input });
  expect((await listen({})).message).toContain('本地 ASR 未启用');
  const modelPath = join(home, 'models');
  // The tilde has to be resolved to the fresh home, where modelPath points too. The folder does
  // not exist yet, hence ENOENT.
  await updateSettings((settings) => ({ ...settings, localAsr: { enabled: true, modelPath: '~/models' } }));
  expect((await listen({})).message).toMatch(/^本地 ASR 引擎未就绪: ENOENT/);

  // This model answers to the tone of 400 Hz that is made further down. The mark before the word
  // does not appear in the text.
  writeSpeechModel(modelPath, { 400: '▁Hello' });
  putFile(projectId, 'notes.txt');
  expect(await listen({ audioPath: 'notes.txt' })).toEqual({
    success: false,
    message: '不支持的媒体格式: .txt',
  });
  expect((await listen({})).message).toBe('文件不存在: a.wav');
  // The sound is still missing at this point, yet the complaint is about the transcript's path:
  // that is checked first.
  expect((await listen({ transcriptPath: 'canvas.json' })).message).toMatch(/^无效路径: canvas.json/);
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=400:duration=0.4', join(getProjectDir(projectId), 'a.wav')]);
  expect(await listen({})).toMatchObject({
    success: true,
    text: 'Hello',
    srtPath: 'assets/subtitles/a.srt',
    transcriptPath: 'assets/transcript.json',
  });
  expect(readText(projectId, 'assets/subtitles/a.srt')).toMatch(/\nHello\n$/);
  expect(JSON.parse(readText(projectId, 'assets/transcript.json'))).toMatchObject([
    { id: 'w0', text: 'Hello' },
  ]);
  // The earlier subtitles stay, and the new ones get a number.
  expect((await listen({ outputFormat: 'srt' })).srtPath).toBe('assets/subtitles/a (2).srt');
  const textOnly = await listen({ outputFormat: 'text', writeTranscript: false });
  expect([textOnly.srtPath, textOnly.transcriptPath]).toEqual([undefined, undefined]);
});

test('the length of a sound', async () => {
  const probe = (audioPath: string) => callTool(createGetAudioDurationTool(), { projectId, audioPath });
  // 65.4 seconds are one minute and 5.4 seconds, shown as 1:05, while duration keeps the fraction.
  putFile(projectId, 'assets/audio/a.wav', tone(65.4));
  expect(await probe('assets/audio/a.wav')).toEqual({
    success: true,
    duration: 65.4,
    durationFormatted: '1:05',
    publicPath: 'audio/a.wav',
    format: 'wav',
    sampleRate: 16_000,
    channels: 1,
    message: '音频时长 1:05 (65.40秒)',
  });
  expect((await probe('gone.wav')).message).toBe('音频文件不存在: gone.wav');
  // The file exists, so it gets past the first check and fails only in ffprobe, whose error the
  // tool wraps.
  putFile(projectId, 'bad.wav', 'no sound');
  expect((await probe('bad.wav')).message).toMatch(/^获取音频时长失败: FFprobe failed/);
});

test('pages of a PDF come in their order from whatever converter there is', async () => {
  const pdf = await PDFDocument.create();
  // Two widths tell the pages apart. At 72 dpi a point is a pixel, so the second image must be 200
  // by 100.
  for (const width of [300, 200]) pdf.addPage([width, 100]).drawCircle({ x: 100, y: 50, size: 30 });
  putFile(projectId, '产品 介绍.pdf', await pdf.save());
  const convert = () => callTool(createPdfToImagesTool(), { projectId, pdfPath: '产品 介绍.pdf', dpi: 72 });
  const programs = join(home, 'bin');
  mkdirSync(programs);
  // An empty folder as the whole PATH hides any converter installed on the machine, so the first
  // run has to manage without one.
  vi.stubEnv('PATH', programs);
  const drawn = await convert();
  expect(drawn).toMatchObject({ success: true, totalPages: 2 });
  const second = sharp(join(getProjectDir(projectId), 'assets', drawn.images[1].path));
  expect(await second.metadata()).toMatchObject({ format: 'png', width: 200, height: 100 });
  const [red] = (await second.stats()).channels;
  // Both black and white occur, so the circle was really drawn; a blank page would have a single
  // value.
  expect([red!.min, red!.max]).toEqual([0, 255]);

  // Writes its own arguments into the pages.
  const program = (name: string, script: string) => {
    writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(programs, name), 0o755);
  };
  // Written out of order and with leading zeros: page 10 has to come last, after 1 and 2. The
  // names are relative, so the program must be started in the output folder.
  program('mutool', 'for page in 010 002 001; do echo "$@" > page-$page.png; done');
  const made = await convert();
  expect(made).toMatchObject({
    success: true,
    totalPages: 3,
    outputDir: expect.stringContaining('产品_介绍_'),
  });
  expect(made.images[2]).toEqual({ page: 10, path: `${made.outputDir}/page-010.png` });
  expect(readText(projectId, `assets/${made.images[0].path}`)).toContain('-O resolution=72 ');
  // mutool is still there, but the error comes from pdftoppm, which is therefore preferred. It
  // leaves half a page behind before it fails.
  program('pdftoppm', 'echo half > page-1.png; echo "Syntax Error" >&2; exit 1');
  expect((await convert()).message).toBe('PDF 转换失败: Syntax Error');
  // One folder for each of the two conversions that worked; the failed one leaves none.
  expect(readdirSync(join(getProjectDir(projectId), 'assets/images/pdf-pages'))).toHaveLength(2);
  // Gives later tests their real PATH back.
  vi.unstubAllEnvs();
});

test('fonts come into the workspace, each once', async () => {
  vi.spyOn(app, 'folder').mockReturnValue(join(import.meta.dirname, '../../resources'));
  // Has to come before fontCatalogService is used in the next line.
  startCompositions(openDatabase(':memory:'));
  const [font] = await fontCatalogService!.getBundledCatalogFontSpecs();
  const { fontId, weight } = font!;
  // The same font twice must give a single file.
  const fonts = [font, font];
  const placed = await callTool(createMaterializeProjectFontsTool(), { projectId, fonts });
  expect(placed).toMatchObject({
    workspaceRoot: getProjectDir(projectId),
    familyNames: [expect.any(String)],
  });
  expect(placed.fontFiles).toEqual([join(getProjectDir(projectId), 'fonts', `${fontId}-${weight}.woff2`)]);
  // An unknown project makes this tool throw, where others answer with success false.
  const unknown = callTool(createMaterializeProjectFontsTool(), { projectId: 'gone', fonts });
  await expect(unknown).rejects.toThrow('Project not found: gone');
});

test('cuts follow the music', async () => {
  const analyse = (audioPath: string) => callTool(createAnalyzeAudioBeatsTool(), { projectId, audioPath });
  putFile(projectId, 'index.html', '<div data-composition-id="film" data-duration="6"></div>');
  putFile(projectId, 'assets/audio/a.mp4', clip);
  // The URL names the project and leaves out "assets", under which the file lies.
  const found = await analyse('asset://p1/audio/a.mp4');
  expect(found).toMatchObject({
    success: true,
    message: expect.stringMatching(/^Beat analysis complete: \d+ beats/),
  });
  expect(existsSync(join(getProjectDir(projectId), found.cachePath))).toBe(true);
  expect((await analyse('asset://p2/audio/a.mp4')).message).toBe(
    'Beat analysis failed: asset URL project mismatch: expected p1, got p2',
  );

  // With "next", 1.1 moves on to beat 2. No beat follows 9, so it is skipped: one of two.
  const grid = { timesSec: [1.1, 9], beats: [1, 2], strategy: 'next' };
  expect((await callTool(createSnapTimesToBeatsTool(), grid)).message).toBe('Snapped 1/2 time(s); 1 skipped');
  // Shortens the film from the 6 seconds written above to 2.
  const patches = [{ target: 'root', dataDuration: 2 }];
  const patch = (id: string) => callTool(createPatchZeravuraruTimelineTool(), { projectId: id, patches });
  expect(await patch(projectId)).toMatchObject({ success: true, patchedFile: 'index.html' });
  expect(readText(projectId, 'index.html')).toContain('data-duration="2"');
  expect(await patch('gone')).toEqual({ success: false, message: '项目不存在: gone' });
});

test('agents read what a PDF or a deck says, and learn what the user can do about one without words', async () => {
  // The project comes from the context here, not from the input.
  const read = async (relativePath: string, more = {}) =>
    callTool(createWorkspaceReadFileTool(), { relativePath, ...more }, { projectId });
  const pdf = await PDFDocument.create();
  for (const line of ['Price: 1042.7', 'Opens at nine']) pdf.addPage().drawText(line);
  putFile(projectId, 'assets/documents/offer.pdf', await pdf.save());
  expect((await read('assets/documents/offer.pdf')).content).toBe(
    '--- 1 ---\nPrice: 1042.7\n\n--- 2 ---\nOpens at nine',
  );
  // Cut after nine characters, the text goes on at offset 9.
  expect(await read('assets/documents/offer.pdf', { maxChars: 9 })).toMatchObject({ nextOffset: 9 });

  // The ampersand is escaped in the slide's XML and has to come back as a plain character.
  const sections = [{ title: 'Fog & light', slideContent: ['Still there'], narration: 'Say it slowly' }];
  putFile(projectId, 'assets/documents/deck.pptx', await buildDeck('Harbour', sections));
  const { content } = await read('assets/documents/deck.pptx');
  expect(content).toMatch(/^--- 1 ---\n[\s\S]*Harbour[\s\S]*--- 2 ---\n[\s\S]*Fog & light/);
  expect(content).toMatch(/\[notes\]\nSay it slowly$/);

  // A page without any text, as a scanner makes them.
  const scan = await PDFDocument.create();
  scan.addPage();
  putFile(projectId, 'scan.pdf', await scan.save());
  // old.ppt is not even put into the project, and still the answer is the advice to paste the
  // text.
  for (const path of ['scan.pdf', 'old.ppt']) expect((await read(path)).message).toContain('粘贴过来');
});
