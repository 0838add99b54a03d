import type { RequestContext } from '../context';
import type { ToolMap } from './tools';

/** The folders of one request. */
export interface WorkspaceFiles {
  root: string;
  /** Folders outside the root that may be read, such as those of the skills. */
  readable: string[];
}

export interface Skill {
  /** Name of its folder; for a skill of a bundle the bundle's folder, a slash and its own. */
  id: string;
  /** Name in its front matter, else that of its folder. */
  name: string;
  description: string;
  folder: string;
  /** The whole SKILL.md. */
  content: string;
}

export interface SkillHit {
  id: string;
  name: string;
  description: string;
  score: number;
}

export interface Workspace {
  /** Reads the skills. Until then there are none. */
  init(): Promise<void>;
  skills: {
    refresh(): Promise<void>;
    /** The rule that every looked-up id passes first; may be replaced. */
    normalizeId: (id: string) => string;
    /** With a request context, the skills of its project count too. */
    get(id: string, requestContext?: RequestContext): Promise<Skill | null>;
    search(query: string, limit: number, requestContext?: RequestContext): Promise<SkillHit[]>;
  };
  /** The file tools that are not switched off. */
  readonly fileTools: ToolMap;
  /** Resolves the folders of a request; called at every start of a run, which fails with it. */
  open(requestContext: RequestContext): Promise<WorkspaceFiles>;
}
