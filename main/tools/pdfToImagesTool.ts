/*
 * Turns a PDF into one PNG per page, in a new folder inside the project. The installed converters
 * are tried in order, and the worker draws the pages only when none of them is installed. All of
 * these share the output folder, from which the pages are then read back by their file names. A
 * run that fails or yields no pages has its folder removed.
 */
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { z } from 'zod';
import { messageOf, succeeds } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { makeFolder } from '../../platform/files';
import { runProcess } from '../../platform/workers';
import { runCommand } from './command/runCommand';
import { describeTool } from './context/describeTool';
import { resolveToolOutput, resolveToolPath } from './context/guardPath';
import { toAssetsPath } from './files/toAssetsPath';
import { TOOL_IDS } from './toolIds';

/**
 * The limit for each single run of a converter or of the worker, in milliseconds. The messages
 * divide it by 1000 and so say 60 seconds.
 */
const CONVERT_MS = 60_000;
const DRAWING = {
  script: new URL('./drawPdfPages.worker.ts', import.meta.url),
  timeLimitMs: CONVERT_MS,
  texts: {
    failed: '无法读取 PDF',
    timedOut: `${CONVERT_MS / 1000} 秒内未完成`,
    exited: 'PDF 转换进程已退出',
  },
};

/** They are quicker than we are. Each runs in the output folder and names its pictures "page-<number>.png". */
const CONVERTERS: [program: string, args: (pdf: string, dpi: number) => string[]][] = [
  ['pdftoppm', (pdf, dpi) => ['-png', '-r', String(dpi), pdf, 'page']],
  ['mutool', (pdf, dpi) => ['convert', '-o', 'page-%03d.png', '-O', `resolution=${dpi}`, pdf]],
];

export function createPdfToImagesTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.pdfToImages,
    description: describeTool(
      [
        '将 PDF 逐页转换为 PNG 图片，可指定分辨率和输出目录。按优先级使用以下工具：',
        '- pdftoppm（poppler-utils，推荐，支持多页）',
        '- mutool（mupdf-tools，支持多页）',
        '- 内置转换（无需安装，支持多页）',
      ].join('\n'),
      ['将演示文稿导出的 PDF 转为幻灯片图片', '将文档页面作为视频背景'],
      '需要提供 projectId 和 pdfPath。',
    ),
    inputSchema: z.object({
      projectId: z.string().min(1).describe('项目 slug'),
      pdfPath: z
        .string()
        .min(1)
        .describe('PDF 文件相对于项目目录的路径，如 assets/documents/presentation.pdf'),
      outputDir: z
        .string()
        .optional()
        .describe('输出目录相对于项目目录的路径，默认 assets/images/pdf-pages/{pdf-name}_{timestamp}/'),
      dpi: z.number().min(1).default(150).describe('输出图片 DPI，默认 150'),
      format: z.enum(['png', 'jpg']).default('png').describe('输出图片格式'),
    }),
    async execute({ projectId, pdfPath, outputDir, dpi }, { abortSignal }) {
      const refuse = (message: string, folder = '') => {
        return { success: false, images: [], outputDir: folder, totalPages: 0, message };
      };
      try {
        const pdf = resolveToolPath(projectId, pdfPath);
        const base = resolveToolOutput(
          projectId,
          outputDir || 'assets/images/pdf-pages',
          TOOL_IDS.pdfToImages,
        );
        // Checked before the folder is made, so that a wrong path leaves nothing behind.
        if (!(await succeeds(stat(pdf)))) return refuse(`PDF 文件不存在: ${pdfPath}`);
        // A folder of its own even when `outputDir` is given: `convert` takes every page picture
        // it finds there, and the cleanup deletes the folder with all it holds.
        const folder = join(base, buildPdfPagesFolderName(pdf, Date.now()));
        await makeFolder(folder);
        // Declared outside the try so that the finally block can tell: it stays undefined when
        // `convert` throws, and pages that were already drawn are then deleted too.
        let pages: Awaited<ReturnType<typeof convert>> | undefined;
        try {
          pages = await convert(pdf, folder, dpi, abortSignal);
        } finally {
          if (!pages?.length) await rm(folder, { recursive: true, force: true });
        }
        const shownFolder = toAssetsPath(projectId, folder);
        if (pages.length === 0) return refuse('转换完成但未生成图片文件，请检查 PDF 是否有效。', shownFolder);
        return {
          success: true,
          images: pages.map(({ page, name }) => ({ page, path: `${shownFolder}/${name}` })),
          outputDir: shownFolder,
          totalPages: pages.length,
          message: `已将 PDF 转换为 ${pages.length} 张图片，输出到 ${shownFolder}/`,
        };
      } catch (error) {
        return refuse(`PDF 转换失败: ${messageOf(error, '未知错误')}`);
      }
    },
  });
}

/** Letters, digits and Chinese characters of the file's name, and the time. */
function buildPdfPagesFolderName(pdf: string, now: number): string {
  // "报告 2024.v1.pdf" becomes "报告_2024_v1": the extension goes, and the space and the inner dot
  // turn into underscores.
  const name = basename(pdf, extname(pdf)).replace(/[^\w\u4e00-\u9fff-]/g, '_');
  // The name is cut to 40 characters before the time is added, so a long name can't push the time
  // out.
  return `${name.slice(0, 40)}_${now}`;
}

/** The pages in their order. */
async function convert(pdf: string, folder: string, dpi: number, signal: AbortSignal) {
  if (!(await convertOutside(pdf, folder, dpi, signal))) {
    await runProcess(DRAWING, { pdf, folder, dpi }, signal);
  }
  // "page-01.png" and "page-001.png" both give 1, since the converters pad differently. Any other
  // name gives NaN, which the filter below drops because NaN > 0 is false.
  const pages = (await readdir(folder)).map((name) => ({
    page: Number(/^page-(\d+)\.png$/.exec(name)?.[1] ?? Number.NaN),
    name,
  }));
  // Sorted as numbers: by name, "page-10.png" would come before "page-2.png".
  return pages.filter(({ page }) => page > 0).sort((a, b) => a.page - b.page);
}

/** False when the machine has no converter. */
async function convertOutside(pdf: string, folder: string, dpi: number, signal: AbortSignal) {
  for (const [program, args] of CONVERTERS) {
    // The output folder is the working directory because the arguments give only a bare name for
    // the pictures.
    const options = { cwd: folder, env: process.env, timeoutMs: CONVERT_MS, signal };
    const { exitCode, ended, failure, stderr } = await runCommand(program, args(pdf, dpi), options);
    // ENOENT means that the program isn't installed, and only then is the next one tried. This has
    // to precede the checks below, which would turn a missing pdftoppm into an error.
    if (failure?.includes('ENOENT')) continue;
    if (ended === 'timeout') throw new Error(`${program} 超过 ${CONVERT_MS / 1000} 秒未完成`);
    // A converter that ran and failed ends the whole conversion; neither the next one nor the
    // worker gets a turn. Its own error output is preferred as the message.
    if (exitCode !== 0) throw new Error(stderr.text.trim() || failure || `${program}: exit code ${exitCode}`);
    return true;
  }
  return false;
}
