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

  /** How many rows from `start` on, forwards or backwards, fill this height. */
  countFrom(ids: readonly string[], start: number, step: 1 | -1, height: number): number {
    let left = height;
    let count = 0;
    for (let index = start; left > 0 && index >= 0 && index < ids.length; index += step) {
      left -= this.heightOf(ids[index]);
      count += 1;
    }
    return count;
  }

  private heightOf(id: string | undefined): number {
    return (id && this.measured.get(id)) || this.usual;
  }
}
