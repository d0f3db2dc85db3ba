/** The same list when no item changed, so that what shows it need not be drawn again. */
export function mapChanged<Item>(list: Item[], change: (item: Item, index: number) => Item): Item[] {
  const changed = list.map(change)
  return changed.some((item, index) => item !== list[index]) ? changed : list
}
