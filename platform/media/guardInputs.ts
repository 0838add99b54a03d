const words = (text: string) => text.split(/\s+/);

/**
 * Formats that hold their pictures and sounds themselves. A playlist, whatever its name, would have FFmpeg read other
 * files of this machine, or from the web.
 */
const MEDIA_FORMATS = [
  ...words('mov matroska webm avi asf flv live_flv mpeg mpegts mpegvideo mxf ogg nut wtv rm dv ivf gxf'),
  ...words('h261 h263 h264 hevc m4v obu av1 vc1 mjpeg mjpeg_2000 dirac yuv4mpegpipe'),
  ...words(
    'mp3 wav w64 aac ac3 eac3 dts dtshd truehd flac aiff au amr amrnb amrwb caf ape tta wv tak mpc mpc8',
  ),
  ...words('dsf iff gsm loas oma voc spdif xwma dhav'),
  ...words(
    'gif apng ico image2 bmp_pipe gif_pipe j2k_pipe jpeg_pipe jpegls_pipe jpegxl_pipe png_pipe psd_pipe',
  ),
  ...words(
    'qoi_pipe svg_pipe tiff_pipe webp_pipe dds_pipe dpx_pipe exr_pipe pbm_pipe pgm_pipe ppm_pipe pam_pipe',
  ),
  ...words('srt ass lrc webvtt subviewer subviewer1 sami microdvd mpl2 jacosub realtext stl scc ttml sup'),
];

/** The same call, in which each input may be a medium, or of the format that the call itself names for it with "-f". */
export function guardInputs(tool: 'ffmpeg' | 'ffprobe', args: readonly string[]): string[] {
  if (tool === 'ffprobe') {
    const file = args.at(-1);
    // "-version" asks for no file.
    return file && !file.startsWith('-') ? [...args.slice(0, -1), ...allow(), file] : [...args];
  }
  const guarded: string[] = [];
  let named: string | undefined;
  for (const [at, arg] of args.entries()) {
    if (args[at - 1] === '-f') named = arg;
    if (arg === '-i') {
      guarded.push(...allow(named));
      named = undefined;
    }
    guarded.push(arg);
  }
  return guarded;
}

function allow(named?: string): string[] {
  return ['-format_whitelist', [...(named ? [named] : []), ...MEDIA_FORMATS].join(',')];
}

/** What FFmpeg has written, without the whole list of formats that it names when it refuses a file. */
export function shortenRefusal(errors: string): string {
  return errors.replace(/Format not on whitelist '[^']*'/g, 'This is no picture, sound or film');
}
