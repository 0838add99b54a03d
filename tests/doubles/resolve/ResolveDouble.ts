import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

interface ResolveState {
  isOpen: boolean;
  version: string;
  page: string;
  /** The media of each project. */
  projects: Record<string, string[]>;
  current: string;
  /** The names of the projects that were saved. */
  saved: string[];
  importSeconds: number;
}

/** DaVinci Resolve on this machine, as scripts see it: open until a test closes it. */
export class ResolveDouble {
  private readonly folder = mkdtempSync(join(tmpdir(), 'resolve-'));
  /** Where a tool server looks for the scripting module. */
  readonly env = { RESOLVE_SCRIPT_API: this.folder };

  constructor() {
    const name = 'DaVinciResolveScript.py';
    mkdirSync(join(this.folder, 'Modules'));
    copyFileSync(join(import.meta.dirname, name), join(this.folder, 'Modules', name));
    this.write({
      isOpen: true,
      version: '20.1.0',
      page: 'edit',
      projects: { Harbour: [] },
      current: 'Harbour',
      saved: [],
      importSeconds: 0,
    });
  }

  get state(): ResolveState {
    return JSON.parse(readFileSync(join(this.folder, 'resolve.json'), 'utf8'));
  }

  change(fields: Partial<ResolveState>): void {
    this.write({ ...this.state, ...fields });
  }

  private write(state: ResolveState): void {
    const file = join(this.folder, 'resolve.json');
    // A reader meets the old state or the new one.
    writeFileSync(`${file}.new`, JSON.stringify(state));
    renameSync(`${file}.new`, file);
  }
}
