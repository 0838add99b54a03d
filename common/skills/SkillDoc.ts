/** Something that agents can do, as windows show it. */
export interface CapabilityLook {
  id: string;
  name: string;
  icon: string;
  color: string;
  /** Shown while an agent works with it. */
  loadingText: string;
}

/** A skill as windows list it. The id of one that came in a bundle is the bundle's, a slash and its own. */
export interface SkillDoc extends CapabilityLook {
  description: string;
  source: 'builtin' | 'user';
  /** Name of the bundle that it came in. */
  bundle?: string;
  version?: string;
  author?: string;
  category?: string;
  minAppVersion?: string;
}

export interface SkillDocLists {
  builtin: SkillDoc[];
  /** The user's own; one of the same id takes the place of a built-in skill. */
  user: SkillDoc[];
}

/** A group of agent tools under one name. */
export interface ToolCapability extends CapabilityLook {
  description: string;
  runtimeIds: readonly string[];
}

export type AgentCapability = CapabilityLook;

/** What the agents can do, as windows show it. */
export interface CapabilityCatalog {
  skillDocs: SkillDocLists;
  tools: readonly ToolCapability[];
  agents: readonly AgentCapability[];
}
