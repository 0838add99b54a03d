/** The progress of a render that a window waits for. */
export interface ZeravuraruRenderProgress {
  state: 'preparing' | 'rendering' | 'encoding' | 'complete';
  /** From 0 to 1. */
  progress: number;
  message: string;
}

export interface DependencyInstallProgress {
  tool: 'ffmpeg';
  phase: 'connecting' | 'downloading' | 'installing' | 'finishing';
  /** Shown as it is. */
  message: string;
}

export interface CompositionEvents {
  'zeravuraru:onProgress': ZeravuraruRenderProgress;
  'dependency:installProgress': DependencyInstallProgress;
}
