/*
 * Draws a percentage as an arc over a full track, with the number in the middle.
 */
import './UsageProgressRing.css';

const STROKE = 5;

export function UsageProgressRing({ percent, size }: { percent: number; size: number }) {
  // Usage may exceed 100; unclamped, the dash offset would turn negative.
  const shown = Math.min(100, Math.max(0, percent));
  // Half the stroke lies outside the radius, so this keeps it within the square.
  const radius = (size - STROKE) / 2;
  // The dash is one full turn, and the offset hides the rest: at size 80 the length is about
  // 235.6, and 25% hides 176.7 of it.
  const length = 2 * Math.PI * radius;
  const circle = { cx: size / 2, cy: size / 2, r: radius, fill: 'none', strokeWidth: STROKE };
  return (
    <svg className="usage-ring" width={size} height={size} role="img" aria-label={`${shown}%`}>
      <circle {...circle} className="usage-ring__track" />
      <circle
        {...circle}
        className="usage-ring__arc"
        data-level={percent > 95 ? 'full' : percent > 80 ? 'high' : 'normal'}
        strokeLinecap="round"
        strokeDasharray={length}
        strokeDashoffset={length * (1 - shown / 100)}
        transform={`rotate(-90 ${size / 2} ${size / 2})`}
      />
      <text x="50%" y="50%" dy="0.35em" textAnchor="middle" fontSize={size * 0.22} fontWeight={600}>
        {shown}%
      </text>
    </svg>
  );
}
