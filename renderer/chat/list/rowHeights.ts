type Row = { readonly id: string };

interface Sum {
  rows: number;
  from: number;
  to: number;
  first?: string;
  last?: string;
  usual: number;
  height: number;
}

/** How high the rows of a long list are: as measured, and until then as high as rows usually are. */
export class RowHeights {
  private readonly measured = new Map<string, number>();
  private readonly sums = new Map<string, Sum>();
  private usual = 120;

  /** Whether that was news. */
  measure(id: string, height: number): boolean {
    if (height === 0 || this.measured.get(id) === height) return false;
    this.measured.set(id, height);
    // Settled early: another guess later would move thousands of rows at once.
    if (this.measured.size <= 24) {
      const sum = [...this.measured.values()].reduce((all, one) => all + one, 0);
      this.usual = Math.round(sum / this.measured.size);
    }
    return true;
  }

  /**
   * The height of rows that are not drawn, at one `side` of those that are. Nobody measures them, so the last answer
   * holds while they are the same ones: a reply that streams asks at each frame, of ten thousand rows.
   */
  between(rows: readonly Row[], from: number, to: number, side: 'above' | 'below'): number {
    const asked = { rows: rows.length, from, to, first: rows[from]?.id, last: rows[to - 1]?.id };
    const key = { ...asked, usual: this.usual };
    const known = this.sums.get(side);
    if (known && Object.entries(key).every(([name, value]) => known[name as keyof Sum] === value)) {
      return known.height;
    }
    let height = 0;
    for (let index = from; index < to; index++) height += this.heightOf(rows[index]);
    this.sums.set(side, { ...key, height });
    return height;
  }

  /** How many rows from `start` on, forwards or backwards, fill this height. */
  countFrom(rows: readonly Row[], start: number, step: 1 | -1, height: number): number {
    let left = height;
    let count = 0;
    for (let index = start; left > 0 && index >= 0 && index < rows.length; index += step) {
      left -= this.heightOf(rows[index]);
      count += 1;
    }
    return count;
  }

  private heightOf(row: Row | undefined): number {
    return (row && this.measured.get(row.id)) || this.usual;
  }
}
