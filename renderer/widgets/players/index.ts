export { AudioPlayerManager, type Playback, sharedAudioPlayer } from './AudioPlayerManager';
export { fetchMediaBytes } from './fetchMediaBytes';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { claimPlayback, releasePlayback } from './playbackSlot';
export { readWave } from './readWave';
export { UnifiedVideoPlayer } from './UnifiedVideoPlayer';
export { usePlayKeys } from './usePlayKeys';
export { WaveformPlayer } from './WaveformPlayer';
export { waveformBarLayout, waveformRatioToX, waveformXToRatio } from './waveform';
