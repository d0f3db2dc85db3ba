/**
 * What a store reads is not always what it wrote: people edit files, other versions write them, disks fail. A shape takes
 * what can be used of a stored value. Entries of the wrong shape are skipped, the rest is kept, unknown fields too.
 */
import { isRecord } from './values'

/** Answers undefined when nothing of the value can be used. */
export type Shape<Value> = (stored: unknown) => Value | undefined

type Fields<Value> = { [Name in keyof Value]?: Shape<unknown> }

const text: Shape<string> = stored => (typeof stored === 'string' ? stored : undefined)
const number: Shape<number> = stored => (Number.isFinite(stored) ? (stored as number) : undefined)
const flag: Shape<boolean> = stored => (typeof stored === 'boolean' ? stored : undefined)

function list<Item>(item: Shape<Item>): Shape<Item[]> {
  return stored => (Array.isArray(stored) ? stored.map(one => item(one)).filter(one => one !== undefined) : undefined)
}

/** A record whose keys are data, such as dates or names. */
function table<Item>(item: Shape<Item>): Shape<Record<string, Item>> {
  return stored => {
    if (!isRecord(stored)) return undefined
    const rows = Object.entries(stored).map(([key, one]) => [key, item(one)])
    return Object.fromEntries(rows.filter(([, one]) => one !== undefined))
  }
}

/** Useless without all that is `needed`. A wrong `optional` field counts as absent. */
function record<Value = Record<string, unknown>>(
  needed: NoInfer<Fields<Value>> = {},
  optional: NoInfer<Fields<Value>> = {},
): Shape<Value> {
  const fields = Object.entries({ ...optional, ...needed } as Record<string, Shape<unknown>>)
  return stored => {
    if (!isRecord(stored)) return undefined
    const kept = { ...stored }
    for (const [name, field] of fields) {
      const value = field(stored[name])
      if (value !== undefined) kept[name] = value
      else if (name in needed) return undefined
      else delete kept[name]
    }
    return kept as Value
  }
}

/** Records of several kinds, told apart by one field. `other` takes the kinds that are not listed. */
function kinds<Value>(field: string, known: Record<string, Shape<Value>>, other?: Shape<Value>): Shape<Value> {
  const shapes = new Map<unknown, Shape<Value>>(Object.entries(known))
  return stored => (isRecord(stored) ? (shapes.get(stored[field]) ?? other)?.(stored) : undefined)
}

/** For a field that must be there, but isn't worth losing its record for. */
function or<Value>(wanted: Shape<Value>, instead: Value): (stored: unknown) => Value {
  return stored => wanted(stored) ?? structuredClone(instead)
}

export const shape = { text, number, flag, list, table, record, kinds, or }
