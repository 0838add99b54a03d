import type WaveSurfer from 'wavesurfer.js';
import RegionsPlugin, { type Region } from 'wavesurfer.js/dist/plugins/regions.js';
import { formatCueTime, type SubtitleCue } from '../../../common/subtitles';

interface CueRegionsOptions {
  onMove: (id: string, times: { start: number; end: number }) => void;
  onSelect: (id: string) => void;
}

interface Drawn {
  region: Region;
  label: HTMLElement;
  cue: SubtitleCue;
}

/**
 * The cues as regions that can be dragged on the waveform. There are only those in sight, and only what has changed is
 * touched: a film has thousands.
 */
export class CueRegions {
  private readonly plugin = RegionsPlugin.create();
  private readonly drawn = new Map<string, Drawn>();
  private cues: readonly SubtitleCue[] = [];
  private selectedId: string | undefined;
  /** It stays until it is let go, wherever the waveform is scrolled to. */
  private draggedId: string | undefined;

  constructor(
    private readonly surfer: WaveSurfer,
    { onMove, onSelect }: CueRegionsOptions,
  ) {
    surfer.registerPlugin(this.plugin);
    this.plugin.on('region-update', ({ id, start, end }) => {
      this.draggedId = id;
      const label = this.drawn.get(id)?.label;
      if (label) label.textContent = `${formatCueTime(start)} → ${formatCueTime(end)}`;
    });
    this.plugin.on('region-updated', ({ id, start, end }) => {
      // A press that moved nothing.
      if (this.draggedId !== id) return;
      this.draggedId = undefined;
      const drawn = this.drawn.get(id);
      if (drawn) drawn.label.textContent = drawn.cue.text;
      onMove(id, { start, end });
    });
    this.plugin.on('region-clicked', ({ id }, event) => {
      // Else the waveform would seek to the pointer.
      event.stopPropagation();
      onSelect(id);
    });
    const draw = () => this.draw();
    for (const event of ['ready', 'scroll', 'zoom', 'resize'] as const) surfer.on(event, draw);
  }

  show(cues: readonly SubtitleCue[], selectedId: string | undefined): void {
    this.cues = cues;
    this.selectedId = selectedId;
    this.draw();
  }

  private draw(): void {
    const { surfer, drawn } = this;
    const duration = surfer.getDuration();
    if (!surfer.getDecodedData() || !duration) return;
    const secondsPerPixel = duration / surfer.getWrapper().clientWidth;
    const [from, width] = [surfer.getScroll() * secondsPerPixel, surfer.getWidth() * secondsPerPixel];
    const inSight = this.cues.filter(({ id, start, end }) => {
      return end > start && ((start < from + width && end > from) || id === this.draggedId);
    });
    const ids = new Set(inSight.map(({ id }) => id));
    for (const [id, { region }] of drawn) {
      if (ids.has(id)) continue;
      region.remove();
      drawn.delete(id);
    }
    for (const cue of inSight) this.drawCue(cue);
  }

  private drawCue(cue: SubtitleCue): void {
    const { id, start, end, text } = cue;
    let drawn = this.drawn.get(id);
    if (!drawn) {
      const region = this.plugin.addRegion({
        id,
        start,
        end,
        color: cue.index % 2 ? 'var(--cue-odd)' : 'var(--cue-even)',
      });
      const label = document.createElement('span');
      label.setAttribute('part', 'cue-text');
      label.textContent = text;
      region.element?.append(label);
      drawn = { region, label, cue };
      this.drawn.set(id, drawn);
    } else if (drawn.cue !== cue && id !== this.draggedId) {
      // Where it was dragged to may differ a little from where it came to lie.
      drawn.region.setOptions({ start, end });
      drawn.label.textContent = text;
      drawn.cue = cue;
    }
    drawn.region.element?.part.toggle('cue-selected', id === this.selectedId);
  }
}
