// An element keeps its number while the page lasts, and no number is given twice. Neither table keeps an element alive.
const numbers = new WeakMap<Element, number>()
const elements: WeakRef<HTMLElement>[] = []

export function refOf(element: HTMLElement): number {
  const ref = numbers.get(element) ?? elements.push(new WeakRef(element))
  numbers.set(element, ref)
  return ref
}

/** All that have a number, and are still there. */
export const numbered = (): HTMLElement[] => elements.flatMap((_, i) => elementOf(i + 1) ?? [])

/** Null once it has left the page. */
export function elementOf(ref: number): HTMLElement | null {
  const element = elements[ref - 1]?.deref()
  return element?.isConnected ? element : null
}
