/** Whether a film has HDR, as newer phones record it, by what FFprobe calls its `color_transfer`. */
export function isHdr(transfer: string | undefined): boolean {
  return transfer === 'arib-std-b67' || transfer === 'smpte2084';
}

const TARGETS = {
  /** As every program reads a JPEG. */
  picture: 'm=170m:r=full,format=yuv444p,format=yuvj420p',
  film: 'm=709:r=limited,format=yuv444p,format=yuv420p',
};

/** Files may leave out what their light already says, and the filter takes no odd sides where colours are halved. */
const INPUT = 'setparams=color_primaries=bt2020:colorspace=bt2020nc,format=yuv444p10le';

/**
 * The FFmpeg filter that brings HDR into the light of ordinary screens: white stays white, and what is brighter is
 * drawn together just below it. Not every FFmpeg can do it: see `ASK_FOR_HDR`.
 */
export function fromHdr(target: keyof typeof TARGETS): string {
  const light =
    'zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt709,tonemap=mobius:param=0.9:peak=5:desat=0';
  return `${INPUT},${light},zscale=t=bt709:${TARGETS[target]}`;
}

/** Asks FFmpeg about the filter that some builds lack. Its answer begins with "Filter" where it is there. */
export const ASK_FOR_HDR = ['-h', 'filter=zscale'];
export const knowsHdr = (answer: string): boolean => answer.trimStart().startsWith('Filter');
