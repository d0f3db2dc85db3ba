/** All things of the kind that most of them are. Of kinds that are as common, it is the one that comes first. */
export const commonest = <Thing>(things: Iterable<Thing>, kindOf?: (thing: Thing) => unknown): Thing[] =>
  alike(things, kindOf)[0] ?? []

/** The things of each kind, the commonest first. */
export function alike<Thing>(things: Iterable<Thing>, kindOf: (thing: Thing) => unknown = thing => thing): Thing[][] {
  const kinds = new Map<unknown, Thing[]>()
  for (const thing of things) {
    const kind = kindOf(thing)
    const alike = kinds.get(kind)
    if (alike) alike.push(thing)
    else kinds.set(kind, [thing])
  }
  return [...kinds.values()].toSorted((one, other) => other.length - one.length)
}
