import { Slots } from '../../../shared/pacing/slots'

/** Looks at or copies many files, as many at once as a disk does well. Answers in the order of the items. */
export async function sideBySide<Item, Result>(
  items: readonly Item[],
  work: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const slots = new Slots(16)
  return Promise.all(items.map((item, index) => slots.use(() => work(item, index))))
}
