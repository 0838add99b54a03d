export interface ProbeResult {
  valid: boolean;
  skipped?: boolean;
  error?: string;
  /** Absent when no response came. */
  latencyMs?: number;
}

/** Whether the gateway and a project are ready for a production run. */
export interface PreflightReport {
  services: Record<'tts' | 'asr' | 'imageGen' | 'videoGen', ProbeResult>;
  project: { structureValid: boolean; errors: string[] };
  /** ISO time */
  timestamp: string;
}
