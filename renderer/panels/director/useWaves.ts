import { useEffect, useRef } from 'react';
import type { DirectorAudioSegment } from '../../../common/generation';
import { readWave } from '../../widgets';
import { laterEditOf } from './addAsset';

const WAVE_PEAKS = 96;

/** Looks into sounds that have no wave yet. It is kept in the node: nobody reads the file a second time. */
export function useWaves(nodeId: string, sounds: readonly DirectorAudioSegment[]): void {
  /** One try each, while the dock is open. */
  const tried = useRef(new Set<string>());
  useEffect(() => {
    for (const { id, assetUrl, waveformPeaks } of sounds) {
      const key = `${id} ${assetUrl}`;
      if (!assetUrl || waveformPeaks?.length || tried.current.has(key)) continue;
      tried.current.add(key);
      const edit = laterEditOf(nodeId);
      readWave(assetUrl, WAVE_PEAKS).then(
        ({ peaks }) =>
          edit(({ timelineData }) => ({
            timelineData: {
              ...timelineData,
              audioSegments: timelineData.audioSegments.map((sound) =>
                sound.id === id && sound.assetUrl === assetUrl ? { ...sound, waveformPeaks: peaks } : sound,
              ),
            },
          })),
        () => undefined, // it stays without one
      );
    }
  }, [nodeId, sounds]);
}
