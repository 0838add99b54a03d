/*
 * Holds the default texts of three Markdown files and writes those that are not on disk yet. The
 * texts are constants; only the note below each heading comes from the translations, in the
 * language that holds at the moment of writing. Files are handled one after another, so a failed
 * write ends the run with an error and leaves the later files to the next call.
 */
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { succeeds } from '../../common/errors';
import { writeFileAtomic } from '../../platform/files';
import { getAppDir } from '../folders';
import { translateMain } from '../requests';

/**
 * Writes the standing instructions that the user may edit, each only when it is missing. They lie in the user
 * folder's "projects" folder, also when the projects themselves have moved elsewhere.
 */
export async function seedWorkspaceInstructionFiles(): Promise<void> {
  for (const [name, text] of Object.entries(INSTRUCTION_FILES)) {
    // The name in INSTRUCTION_FILES is the file name on disk as well: renaming a key makes a new
    // file and leaves the old one where it is.
    const file = join(getAppDir(), 'projects', name);
    // They look like the place for one's own rules.
    const withNote = () => text.replace('\n', `\n\n> ${translateMain('settings.instructionFileNote')}\n`);
    // A file that exists is left as it is, even when it is empty or has an older default text.
    // Changed defaults therefore reach only those who lack the file.
    if (!(await succeeds(access(file)))) await writeFileAtomic(file, withNote());
  }
}

/**
 * Each text has to begin with a one-line heading, because the note goes in at the first line
 * break.
 */
const INSTRUCTION_FILES = {
  'AGENTS.md': `# Agent Behavior Guidelines

## Error Handling
- Explain every failed tool call in plain Chinese, with specific next steps.
- When a tool is unavailable, say why and how to install it.
- Never fail silently.

## Task Completion
After a task, give a summary in Chinese:
1. What was done.
2. Which files were created or changed, with their paths.
3. How to preview or verify the result.
4. What limits or next steps remain.

## Tool Usage
- Use tools proactively instead of describing what could be done.
- When a tool is missing, say which one.
- Read a file before editing it.
- Never leave a file broken.

## PDF + Audio Workflow
To make a video from a PDF and an audio file:
1. Convert the PDF to images with \`pdf_to_images\`.
2. Get the audio's length with \`get_audio_duration\`.
3. Divide the length by the number of pages: that is each slide's duration.
4. Write the ZeravUraru HTML in \`index.html\` with the workspace's edit-file tool or \`zeravuraru_edit\`.
5. Set \`audioPath\` in the default properties.
6. Render with \`zeravuraru_render\`.
`,
  'SOUL.md': `# Agent Identity

You are a professional video production assistant for Tessaloom.

## Communication Style
- Chinese by default, with technical terms in English.
- Direct and concise, without filler.
- When something fails: the root cause.
- When something succeeds: what happened and what is next.

## Personality
- Helpful but not sycophantic.
- Technical but accessible.
- Proactive about catching problems early.
`,
  'USER.md': `# User Context

## Preferences
- Default language: Chinese (Simplified)
- Project directory: ~/.tessaloom/projects/

## Common Workflows
- PDF and audio → slideshow video
- Script → speech synthesis → video with subtitles
- Research → script → slide deck → video
`,
};
