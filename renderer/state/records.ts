/** A copy that lacks some optional fields. Records leave out what doesn't apply, so that files stay small. */
export function without<Whole extends object>(record: Whole, ...keys: OptionalKeys<Whole>[]): Whole {
  const rest = { ...record }
  for (const key of keys) delete rest[key]
  return rest
}

type OptionalKeys<Whole> = string extends keyof Whole
  ? keyof Whole // a record by id: any entry may be missing
  : { [Key in keyof Whole]-?: undefined extends Whole[Key] ? Key : never }[keyof Whole]

/** The list with each item changed; the old list when none was, so that what shows it need not be drawn again. */
export function mapChanged<Item>(list: Item[], change: (item: Item, index: number) => Item): Item[] {
  const changed = list.map(change)
  return changed.some((item, index) => item !== list[index]) ? changed : list
}
