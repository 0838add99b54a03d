/** How high the rows of a long list are: as measured, and until then as high as rows usually are. */
export class RowHeights {
  private readonly measured = new Map<string, number>();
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

  between(ids: readonly string[], from: number, to: number): number {
    let sum = 0;
    for (let index = from; index < to; index++) sum += this.heightOf(ids[index]);
    return sum;
  }

  /** The rows from `from` up to but not with `to` that touch this part of the list. */
  rowsWithin(ids: readonly string[], top: number, bottom: number): { from: number; to: number } {
    let edge = 0;
    let from = 0;
    while (from < ids.length - 1 && edge + this.heightOf(ids[from]) <= top) {
      edge += this.heightOf(ids[from]);
      from += 1;
    }
    let to = from;
    while (to < ids.length && edge < bottom) {
      edge += this.heightOf(ids[to]);
      to += 1;
    }
    return { from, to: Math.max(to, Math.min(from + 1, ids.length)) };
  }

  private heightOf(id: string | undefined): number {
    return (id && this.measured.get(id)) || this.usual;
  }
}
