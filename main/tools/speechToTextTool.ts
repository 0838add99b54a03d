/*
 * Turns the speech of a project's audio or video file into text, subtitles and a list of timed
 * words. A call passes a row of cheap checks first (project, settings, model, paths, extension,
 * file), each of which ends it with a refusal. Only then does the transcription run, and its words
 * go into the subtitles, the JSON file and the answer. Errors in resolving paths, transcribing or
 * writing come back as a message instead of being thrown.
 */
import { stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { z } from 'zod';
import { messageOf, succeeds } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { putBesideOthers, writeFileAtomic } from '../../platform/files';
import { checkSpeechModel } from '../../platform/speech';
import { resolveSpeechFolder, transcribeMedia, writeSubtitles } from '../analysis';
import { assertProjectFolder, noteAgentFile } from '../projects';
import { getSettings } from '../settings';
import { resolveToolOutput, resolveToolPath } from './context/guardPath';
import { getContextProjectId } from './context/projectContext';
import { toAssetsPath } from './files/toAssetsPath';
import { TOOL_IDS } from './toolIds';

/**
 * In lower case and with the dot, as `extname` gives them once lowered: "Clip.MP4" is looked up as
 * ".mp4".
 */
const ASR_MEDIA_EXTENSIONS = '.mp4 .mov .mkv .wav .mp3 .m4a .flac .aac .ogg .webm .avi .wma .opus'.split(' ');

export function createSpeechToTextTool(): AgentTool {
  const id = TOOL_IDS.speechToText;
  return defineTool({
    id,
    description:
      '使用本地 sherpa-onnx 引擎转写项目内音频/视频为文字、词级 transcript.json 和 SRT 字幕。支持中、英、日、韩、粤语。audioPath 为项目相对路径（如 assets/videos/clip.mp4）。模型需先在设置 → 本地 ASR 中下载并启用。',
    requireApproval: false,
    inputSchema: z.object({
      audioPath: z.string().min(1).describe('项目相对路径，如 assets/videos/clip.mp4'),
      language: z.enum(['auto', 'zh', 'en', 'ja', 'ko', 'yue']).default('auto').describe('音频语言'),
      outputFormat: z.enum(['text', 'srt', 'both']).default('both').describe('输出格式'),
      outputPath: z.string().optional().describe('SRT 输出相对路径，默认 assets/subtitles/{basename}.srt'),
      transcriptPath: z.string().optional().describe('词级 JSON 相对路径，默认 assets/transcript.json'),
      writeTranscript: z.boolean().default(true).describe('是否写入词级 transcript.json'),
    }),
    async execute(call, context) {
      const refuse = (message: string) => ({ success: false, message });
      const projectId = getContextProjectId(context);
      if (!projectId) return refuse('缺少项目上下文 projectId，无法定位媒体文件。');
      const { enabled, modelPath } = (await getSettings()).localAsr;
      if (!enabled || !modelPath) {
        return refuse('本地 ASR 未启用或未配置模型路径。请在设置 → 本地 ASR 中下载模型并启用。');
      }
      const model = await checkSpeechModel(await resolveSpeechFolder(modelPath));
      if (!model.ready) return refuse(`本地 ASR 引擎未就绪: ${model.error || '未知错误'}`);

      const { audioPath, language, outputFormat, writeTranscript } = call;
      const wantedPath = call.outputPath?.trim();
      // Only `text` does without subtitles; `srt` and `both` are treated alike, since the text is
      // part of every successful answer. A path of blanks counts as none and gives way to the
      // default.
      let srtPath = outputFormat === 'text' ? undefined : wantedPath || defaultSrtPath(audioPath);
      const transcriptPath = writeTranscript
        ? call.transcriptPath?.trim() || 'assets/transcript.json'
        : undefined;
      // Declared outside the `try` because the transcription below needs them, while a path error
      // gets a message of its own.
      let file: string;
      let outputs: (string | undefined)[];
      try {
        file = resolveToolPath(projectId, audioPath);
        // Before the work, which may take minutes.
        outputs = [srtPath, transcriptPath].map((path) => path && resolveToolOutput(projectId, path, id));
      } catch (error) {
        return refuse(`无效路径: ${messageOf(error)}`);
      }
      // An empty extension, as in "assets/clip", is refused as well and shown as "unknown".
      const extension = extname(audioPath).toLowerCase();
      if (!ASR_MEDIA_EXTENSIONS.includes(extension)) {
        return refuse(`不支持的媒体格式: ${extension || 'unknown'}`);
      }
      if (!(await succeeds(stat(file)))) return refuse(`文件不存在: ${audioPath}`);

      try {
        const heard = await transcribeMedia(file, { modelPath, language, signal: context.abortSignal });
        // The ids follow the order of the words, from "w0" on. They hold for this transcript
        // alone: another run numbers its words afresh.
        const words = heard.words.map(({ word, start, end }, index) => {
          return { id: `w${index}`, text: word, start, end };
        });
        // In the order in which `outputs` was filled: subtitles, then transcript. An entry is
        // undefined where that file is not wanted.
        const [srtFile, transcriptFile] = outputs;
        // A project that was deleted meanwhile must not come back.
        await assertProjectFolder(projectId);
        // A path that the caller named is written as it stands, and the file is noted for the
        // project. The default path is only a suggestion, for which a free name is sought.
        if (srtFile && wantedPath) {
          await writeSubtitles(heard.words, srtFile);
          await noteAgentFile(projectId, srtFile);
        } else if (srtFile) {
          // Earlier ones may have been corrected by hand, or belong to another medium of that name.
          const written = await putBesideOthers(dirname(srtFile), basename(srtFile), (free) =>
            writeSubtitles(heard.words, free),
          );
          // The name may have changed on the way, so the answer must give the path actually
          // written, not the one first planned.
          srtPath = `assets/${toAssetsPath(projectId, written)}`;
        }
        // Unlike default subtitles, the transcript goes to exactly its path: a second run with the
        // default replaces the first one's words.
        if (transcriptFile) await writeFileAtomic(transcriptFile, JSON.stringify(words, null, 2));
        // The words last: a long answer reaches the model without its end.
        return { success: true, message: '转写完成', srtPath, transcriptPath, text: heard.text, words };
      } catch (error) {
        return refuse(`转写失败: ${messageOf(error)}`);
      }
    },
  });
}

/**
 * For "assets/videos/clip.mp4" this gives "assets/subtitles/clip.srt". The folder of the medium is
 * lost, so "a/clip.mp4" and "b/clip.wav" lead to the same default.
 */
function defaultSrtPath(mediaPath: string): string {
  return `assets/subtitles/${basename(mediaPath, extname(mediaPath))}.srt`;
}
