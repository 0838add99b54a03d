/** All shapes cover about the same area. */
const SIDE = 14;

/** The outline of a frame, in its own proportions. */
export function FrameShape({ width, height }: { width: number; height: number }) {
  const stretch = Math.sqrt(width / height);
  return (
    <i
      className="frame-shape"
      style={{ width: Math.round(SIDE * stretch), height: Math.round(SIDE / stretch) }}
      aria-hidden
    />
  );
}
