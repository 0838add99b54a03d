/*
 * Draws storage shares as an SVG ring: the shares are split by size, the small ones are folded
 * into one slice, and d3 turns the result into angles and then paths. The sum in the middle is
 * taken from the untouched input, so folding cannot change it.
 */
import { arc, type PieArcDatum, pie } from 'd3-shape';
import { formatFileSize } from '../../stores';
import { formatPercent, type StorageShare, sumSizes } from './storageShares';

const SIZE = 148;
/** Smaller ones would be no more than a line: together they are one. */
const LEAST_PERCENT = 0.4;

/**
 * A null sort keeps the slices in the order given, so the gathered one, pushed last, closes the
 * ring.
 */
const layOut = pie<StorageShare>()
  .sort(null)
  .padAngle(0.02)
  .value(({ sizeBytes }) => sizeBytes);
const draw = arc<PieArcDatum<StorageShare>>().innerRadius(53).outerRadius(71);

/** Shares of the disk as a ring, with their sum in its middle. */
export function StorageRing({ shares }: { shares: readonly StorageShare[] }) {
  const rest = shares.filter(({ percent }) => percent < LEAST_PERCENT);
  // The filter gives a new array, so the push below leaves the prop alone.
  const slices = shares.filter(({ percent }) => percent >= LEAST_PERCENT);
  if (rest.length > 0) slices.push(gather(rest));
  return (
    <svg className="storage-ring" viewBox={`0 0 ${SIZE} ${SIZE}`} aria-hidden>
      <g transform={`translate(${SIZE / 2} ${SIZE / 2})`}>
        {layOut(slices).map((slice) => (
          <path key={slice.data.id} d={draw(slice) ?? ''} fill={slice.data.colour}>
            <title>
              {`${slice.data.label} ${formatFileSize(slice.data.sizeBytes)} · ${formatPercent(slice.data.percent)}`}
            </title>
          </path>
        ))}
      </g>
      <text x={SIZE / 2} y={SIZE / 2 + 6}>
        {formatFileSize(sumSizes(shares))}
      </text>
    </svg>
  );
}

/**
 * Needs at least one share, as it takes the first one's colour. Shares of 0.3 and 0.2 percent
 * become "…" with 0.5.
 */
function gather(shares: readonly StorageShare[]): StorageShare {
  return {
    id: '…',
    label: shares.length === 1 ? shares[0]!.label : '…',
    sizeBytes: sumSizes(shares),
    percent: shares.reduce((sum, { percent }) => sum + percent, 0),
    colour: shares[0]!.colour,
  };
}
