/*
 * Translates one chooser request into the command line of a dialog program, runs it and splits its
 * output into paths. A builder for each program only prepares arguments, environment and
 * separator; starting and reading are shared. The builders for the platform are tried in turn
 * until one gives a list. An empty list means the user cancelled and ends the search, while
 * undefined passes the question to the next program.
 */
import { statSync } from 'node:fs';
import { basename, dirname, isAbsolute } from 'node:path';
import type { ChooserRequest, FileFilter } from '../Dialogs';
import { type HelperProgram, startHelper } from '../helperProgram';

/** Shows the system's file dialog and prints the chosen paths. */
interface Helper extends HelperProgram {
  /**
   * What stands between two paths in the output; it has to match what the program prints.
   */
  separator: string;
}

/**
 * Zenity's own separator is a vertical bar, which a file name may contain, so a line break is
 * asked for instead. A filter named Images for png becomes `Images | *.png *.PNG`.
 */
function zenity({ kind, title, defaultPath, filters = [], multiple }: ChooserRequest): Helper {
  return {
    program: 'zenity',
    separator: '\n',
    args: [
      '--file-selection',
      '--separator=\n',
      ...(title ? [`--title=${title}`] : []),
      ...(kind === 'folder' ? ['--directory'] : []),
      ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
      ...(multiple ? ['--multiple'] : []),
      ...(defaultPath ? [`--filename=${insideFolder(defaultPath)}`] : []),
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patternsOf(filter)}`),
    ],
  };
}

/** File names on Linux tell upper from lower case. */
function patternsOf({ extensions }: FileFilter): string {
  // Gives both spellings of an extension, `*.png *.PNG` for png; a mixed one such as Png matches
  // neither.
  return extensions
    .flatMap((extension) => [`*.${extension.toLowerCase()}`, `*.${extension.toUpperCase()}`])
    .join(' ');
}

/** Without a slash at its end the dialog would show a folder from outside. */
function insideFolder(path: string): string {
  // A path that doesn't exist yet, such as a new name to save under, stays as it is. An existing
  // folder /home/a/docs becomes /home/a/docs/.
  const isFolder = !path.endsWith('/') && statSync(path, { throwIfNoEntry: false })?.isDirectory();
  return isFolder ? `${path}/` : path;
}

/**
 * The start path and the filters are told apart by position after the question. The start path is
 * therefore always given, as a dot if need be, or the filters would be read as the path. Separate
 * output prints one path a line, as the separator expects.
 */
function kdialog({ kind, title, defaultPath, filters = [], multiple }: ChooserRequest): Helper {
  const question = { file: '--getopenfilename', folder: '--getexistingdirectory', save: '--getsavefilename' }[
    kind
  ];
  const patterns = filters.map((filter) => `${filter.name} (${patternsOf(filter)})`).join('\n');
  return {
    program: 'kdialog',
    separator: '\n',
    args: [
      ...(title ? ['--title', title] : []),
      ...(multiple ? ['--multiple', '--separate-output'] : []),
      question,
      defaultPath || '.',
      ...(kind !== 'folder' && patterns ? [patterns] : []),
    ],
  };
}

/**
 * The request arrives as an argument in JSON, so quotes in a title can't break the script. Error
 * -128 is the user's cancel: it prints an empty line, which becomes an empty list. Other errors
 * are thrown on, so that the program fails and the caller sees no answer. A single file and a list
 * of files both pass through `concat` into one array.
 */
const APPLE_SCRIPT = `function run([json]) {
  const { kind, title, folder, name, extensions, multiple } = JSON.parse(json);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const options = {};
  if (title) options.withPrompt = title;
  if (folder) options.defaultLocation = Path(folder);
  try {
    // Else the dialog may open behind our window.
    app.activate();
    if (kind === 'folder') return String(app.chooseFolder(options));
    if (kind === 'save') return String(app.chooseFileName(name ? { ...options, defaultName: name } : options));
    if (extensions.length) options.ofType = extensions;
    if (multiple) options.multipleSelectionsAllowed = true;
    return [].concat(app.chooseFile(options)).map(String).join('\\n');
  } catch (error) {
    if (error.errorNumber === -128) return '';
    throw error;
  }
}`;

function osascript(request: ChooserRequest): Helper {
  const { kind, title, filters = [], multiple } = request;
  // All filters merge into one list of extensions here; their names aren't passed on.
  const extensions = filters.flatMap((filter) => filter.extensions);
  const json = JSON.stringify({ kind, title, ...splitPath(request), extensions, multiple });
  return { program: 'osascript', args: ['-l', 'JavaScript', '-e', APPLE_SCRIPT, json], separator: '\n' };
}

/**
 * The request comes in an environment variable, which spares quoting it for the command line.
 * Output is set to UTF-8 so that names beyond ASCII survive. A cancelled dialog prints nothing.
 */
const POWERSHELL_SCRIPT = `
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$ask = $env:FILE_DIALOG | ConvertFrom-Json
if ($ask.kind -eq 'folder') {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $ask.title
  $dialog.SelectedPath = $ask.folder
} else {
  $dialog = if ($ask.kind -eq 'save') { New-Object System.Windows.Forms.SaveFileDialog }
    else { New-Object System.Windows.Forms.OpenFileDialog }
  $dialog.Title = $ask.title
  $dialog.InitialDirectory = $ask.folder
  $dialog.FileName = $ask.name
  $dialog.Filter = $ask.filter
  if ($ask.multiple) { $dialog.Multiselect = $true }
}
# Windows hides the first window of a program that was started without one: let it be this, which brings the dialog to the front.
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; Opacity = 0; ShowInTaskbar = $false }
$owner.Show()
if ($dialog.ShowDialog($owner) -eq 'OK') {
  if ($ask.kind -eq 'folder') { $dialog.SelectedPath } else { $dialog.FileNames }
}`;

function powershell(request: ChooserRequest): Helper {
  const { kind, title = '', filters = [], multiple } = request;
  // Windows Forms wants names and patterns in turn, all split by bars:
  // `Images|*.png;*.jpg|Text|*.txt`.
  const filter = filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|');
  // Windows Forms dialogs need a single-threaded apartment, hence `-STA`. PowerShell ends lines
  // with both characters; splitting at the line feed alone would leave a carriage return on each
  // path.
  return {
    program: 'powershell.exe',
    args: ['-NoProfile', '-STA', '-Command', POWERSHELL_SCRIPT],
    environment: { FILE_DIALOG: JSON.stringify({ kind, title, ...splitPath(request), filter, multiple }) },
    separator: '\r\n',
  };
}

/**
 * The order is the order of trying: on Linux kdialog is asked only after zenity gave no answer.
 */
const HELPERS: Partial<Record<NodeJS.Platform, ((request: ChooserRequest) => Helper)[]>> = {
  darwin: [osascript],
  linux: [zenity, kdialog],
  win32: [powershell],
};

/** Asks with the system's own dialog; undefined where no helper program can show one. */
export async function chooseWithSystem(request: ChooserRequest): Promise<string[] | undefined> {
  // Each program is awaited before the next starts, so two dialogs don't show at once. An empty
  // array is truthy, so cancelling returns here too.
  for (const helperFor of HELPERS[process.platform] ?? []) {
    const answer = await ask(helperFor(request));
    if (answer) return answer;
  }
  return undefined;
}

/** Undefined when the helper is missing or could not show its dialog: then the next way is tried. */
function ask(helper: Helper): Promise<string[] | undefined> {
  // A failed helper resolves as well, never rejects, which lets the loop above go on. Dropping
  // empty pieces removes the one after the last line break: `/a`, a break, `/b` and a break give
  // two paths.
  return new Promise((resolve) => {
    startHelper(helper, (error, output) => {
      // The helpers for Linux end with 1 when the user cancels.
      if (error) resolve(error.code === 1 && process.platform === 'linux' ? [] : undefined);
      else resolve(output.split(helper.separator).filter(Boolean));
    });
  });
}

/** A name to save under may come with its folder or alone. */
function splitPath({ kind, defaultPath = '' }: ChooserRequest): { folder: string; name: string } {
  // Outside saving, the whole path is taken as the folder. For saving, /home/a/notes.txt splits
  // into /home/a and notes.txt, while notes.txt alone leaves the folder empty.
  if (kind !== 'save') return { folder: defaultPath, name: '' };
  return { folder: isAbsolute(defaultPath) ? dirname(defaultPath) : '', name: basename(defaultPath) };
}
