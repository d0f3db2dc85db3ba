import { join } from 'node:path'
import { shape } from '../../../../shared/basics/shape'
import { JsonFile } from '../writing/json-file'

export interface MediaCount {
  videos: number
  pictures: number
}

/** What a conversation has ordered from picture and video models since the user's last message. */
export interface MediaOrders {
  ordered: MediaCount
  /** Up to here the user isn't asked. */
  limit: MediaCount
  /** They have said no. */
  refused?: boolean
}

/** Without the user's word there are never more than this. */
const unasked: MediaCount = { videos: 4, pictures: 8 }

const count = shape.record<MediaCount>({ videos: shape.number, pictures: shape.number })
const fileShape = shape.table(shape.record<MediaOrders>({ ordered: count, limit: count }, { refused: shape.flag }))

/**
 * Counts by conversation, as agents, workflows and timers order there too. A task that goes on after a crash, by itself,
 * finds the count as it was.
 */
export class MediaOrderBook {
  private readonly file: JsonFile<Record<string, MediaOrders>>
  private readonly orders: Map<string, MediaOrders>
  /** Where a conversation counts. Scheduled runs do so where their task was planned, or planning more would order more. */
  countsIn = (convId: string): string => convId

  constructor(dataDir: string) {
    this.file = new JsonFile(join(dataDir, 'media-orders.json'), fileShape)
    this.orders = new Map(Object.entries(this.file.content ?? {}))
  }

  of(convId: string): MediaOrders {
    return this.orders.get(this.countsIn(convId)) ?? { ordered: { videos: 0, pictures: 0 }, limit: unasked }
  }

  /** To be called before the order goes out. A negative count takes back what was not ordered after all. */
  add(convId: string, more: MediaCount): void {
    const { ordered, ...rest } = this.of(convId)
    this.put(convId, { ...rest, ordered: sum(ordered, more) })
  }

  /** Adds what the user has agreed to. They are asked again after a few more. */
  allow(convId: string, more: MediaCount): void {
    const ordered = sum(this.of(convId).ordered, more)
    this.put(convId, { ordered, limit: sum(ordered, unasked) })
  }

  refuse(convId: string): void {
    this.put(convId, { ...this.of(convId), refused: true })
  }

  /** The user has said something new. */
  forget(convId: string): void {
    this.drop(this.countsIn(convId))
  }

  /** The conversation is deleted. */
  drop(convId: string): void {
    if (this.orders.delete(convId)) this.save()
  }

  private put(convId: string, orders: MediaOrders): void {
    this.orders.set(this.countsIn(convId), orders)
    this.save()
  }

  private save(): void {
    this.file.tryWrite(JSON.stringify(Object.fromEntries(this.orders)))
  }
}

function sum(one: MediaCount, other: MediaCount): MediaCount {
  return { videos: one.videos + other.videos, pictures: one.pictures + other.pictures }
}
