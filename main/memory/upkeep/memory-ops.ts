/** The edits that a model proposes when it has read a conversation. */

import { isRecord, jsonIn, messageOf } from '../../../shared/basics/values'
import type { ChangeOrigin, MemoryChange } from '../../../shared/memory'
import { log } from '../../shell'
import { givenText } from '../files/given-text'
import { MemoryError, MemoryFullError } from '../files/memory-error'
import { normalizeMemoryPath } from '../files/memory-path'
import type { MemoryStore } from '../files/memory-store'
import { forLog, jsonBetween, withoutFences } from './memory-models'

export const mostOps = 10

/** Null when the answer holds no list of changes. */
export function parseMemoryOps(answer: string): unknown[] | null {
  const text = withoutFences(answer)
  const whole = jsonIn(text)
  if (whole !== undefined) return opsIn(whole)
  const braced = jsonBetween(text, '{}')
  // Between the braces of a list with one entry stands that entry.
  const isEntry = isRecord(braced) && givenText(braced, 'path', 'file') !== undefined
  return opsIn(braced === undefined || isEntry ? jsonBetween(text, '[]') : braced)
}

function opsIn(json: unknown): unknown[] | null {
  const ops = isRecord(json) ? (json.ops ?? json.operations ?? json.changes) : json
  return Array.isArray(ops) ? ops : null
}

interface Applied {
  changes: MemoryChange[]
  /** Why memory has refused others, each reason once. */
  refused: string[]
}

/**
 * One that memory refuses doesn't stop the others. A disk that fails does: the conversation must be learned again, as it
 * must when all that was left to do found no room.
 */
export function applyMemoryOps(store: MemoryStore, ops: unknown[], origin: ChangeOrigin): Applied {
  let full: MemoryFullError | undefined
  const refused = new Set<string>()
  const changes = ops
    .slice(0, mostOps)
    .filter(isRecord)
    .flatMap(op => {
      try {
        return apply(store, op, origin) ?? []
      } catch (error) {
        if (!(error instanceof MemoryError)) throw error
        if (error instanceof MemoryFullError) full = error
        const [reason = ''] = messageOf(error).split('\n')
        refused.add(reason)
        log('memory learn: skipped an edit —', forLog(reason, 200))
        return []
      }
    })
  if (full && changes.length === 0) throw full
  return { changes, refused: [...refused] }
}

function apply(store: MemoryStore, op: Record<string, unknown>, origin: ChangeOrigin): MemoryChange | null {
  const path = normalizeMemoryPath(givenText(op, 'path', 'file') ?? '')
  if (!path) return null
  const verb = givenText(op, 'op', 'command', 'action')?.toLowerCase() ?? ''
  const text = givenText(op, 'text', 'content', 'line') ?? ''
  const old = givenText(op, 'old')
  if (/^(add|append|create)$/.test(verb)) return store.add(path, text, origin, givenText(op, 'description'))
  if (/^(replace|update)$/.test(verb)) return store.replace(path, old ?? '', givenText(op, 'new') ?? text, origin)
  if (/^(remove|delete|forget)$/.test(verb) && (old ?? text).trim()) return store.remove(path, old ?? text, origin)
  return null
}
