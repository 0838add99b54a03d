/** For `sort`: by a time in ISO form, the latest first. What has the same time stays in its order. */
export function newestFirst<Item>(timeOf: (item: Item) => string): (one: Item, other: Item) => number {
  return (one, other) => Number(timeOf(one) < timeOf(other)) - Number(timeOf(one) > timeOf(other));
}
