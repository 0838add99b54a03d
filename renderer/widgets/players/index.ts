export { AudioPlayerManager, type Playback, sharedAudioPlayer } from './AudioPlayerManager';
export { fetchMediaBytes } from './fetchMediaBytes';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { readWave } from './readWave';
export { UnifiedVideoPlayer } from './UnifiedVideoPlayer';
export { claimVideoPlayback, releaseVideoPlayback } from './videoSlot';
export { WaveformPlayer } from './WaveformPlayer';
export { waveformBarLayout, waveformRatioToX, waveformXToRatio } from './waveform';
