/*
 * Checks two kinds of drawing in the built program: the pages of a PDF, asked for through the
 * chat, and an SVG that serves as the picture of its project. The search path is changed before
 * the studio starts, so that no installed converter can do the work instead. Scripted replies lead
 * the chat to the PDF tool, and the results are read from the project folder and from a thumbnail
 * address.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { PDFDocument } from 'pdf-lib';
import { expect, test, vi } from 'vitest';
import { projectCoverUrl, toThumbnailUrl } from '../../common/assets';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

// What the program draws in processes of their own, whose scripts lie elsewhere in the built program than in the source.

const CONVERTERS = ['pdftoppm', 'mutool'];

/** The search path as on a machine that has none of the converters. */
function pathWithoutConverters(): string {
  // Only a folder that holds a converter is replaced, by a temporary one with links to everything
  // else in it. Dropping the folder would also hide the other programs there; its place in the
  // search order is kept.
  const folders = (process.env.PATH ?? '').split(delimiter).map((folder) => {
    if (!CONVERTERS.some((name) => existsSync(join(folder, name)))) return folder;
    const others = mkdtempSync(join(tmpdir(), 'bin-'));
    for (const name of readdirSync(folder).filter((one) => !CONVERTERS.includes(one))) {
      symlinkSync(join(folder, name), join(others, name));
    }
    return others;
  });
  return folders.join(delimiter);
}

// `env` has to be changed in this step, as the studio starts right after it.
openStudio(async ({ env }) => void Object.assign(env, { PATH: pathWithoutConverters() }));

test('the pages of a PDF are drawn without other programs, and a drawing becomes the picture of its project', async () => {
  const [projectId = ''] = await addProjects(main, 'Harbour');
  const folder = join(doubles.home, '.tessaloom/projects', projectId);
  const pdf = await PDFDocument.create();
  pdf.addPage([300, 100]);
  writeFileSync(join(folder, 'plan.pdf'), await pdf.save());
  const { chat } = doubles.gateway;
  const call = (name: string, args: object) => ({ toolCalls: [{ name, arguments: args }] });
  // Two levels of chat are scripted: the first hands the work to the agent, which is offered the
  // PDF tool and calls it. Each ends with a text of its own, so "Done." belongs to the outer one.
  chat.reply({ tool: 'agent-videoEditor' }, call('agent-videoEditor', { prompt: 'Draw' }), {
    text: 'Done.',
  });
  chat.reply({ tool: 'pdf_to_images' }, call('pdf_to_images', { projectId, pdfPath: 'plan.pdf' }), {
    text: 'Drawn.',
  });
  await main.click('.project-card ::-p-text(Harbour)');
  await main.type('.composer__text:enabled', 'Draw the plan');
  await main.click('.composer__send.tl-button--primary:enabled');
  await main.waitFor('.chat-list ::-p-text(Done.)');
  const pages = join(folder, 'assets/images/pdf-pages');
  // `readdirSync` throws as long as the folder is missing; `waitFor` takes that as not yet and
  // tries again.
  await vi.waitFor(() => expect(readdirSync(pages, { recursive: true }).join()).toContain('page-1.png'));

  mkdirSync(join(folder, 'assets/images'), { recursive: true });
  writeFileSync(
    join(folder, 'assets/images/sign.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
  );
  // Fetched from within the page, where the program's own addresses can be resolved. The type
  // image/webp shows that the SVG was drawn and not handed out as it is.
  const cover = toThumbnailUrl(projectCoverUrl(projectId, '1'), 200);
  const type = await main.evaluate(async (url) => (await fetch(url)).headers.get('content-type'), cover);
  expect(type).toBe('image/webp');
});
