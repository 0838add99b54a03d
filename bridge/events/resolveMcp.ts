import type { ResolveMcpProgress, ResolveMcpStatus } from '../requests/resolveMcp';

export interface ResolveMcpEvents {
  /** To the window that has asked for an installation or a repair. */
  'resolve-mcp:onProgress': ResolveMcpProgress;
  'resolve-mcp:onStatusChange': ResolveMcpStatus;
}
