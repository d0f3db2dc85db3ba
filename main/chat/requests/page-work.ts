import { readFile, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Page } from '../../../desktop'
import { randomId } from '../../../shared/basics/random-id'
import { chatNews } from '../../../shared/channels/chat'
import type { Tell } from '../../../shared/channels/row'
import type { VideoFacts } from '../../../shared/media/media-item'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import { tellPage } from '../../shell'

const timeLimitMs = 120_000
const largestDocument = 80 * 1024 * 1024
/** In characters. */
const longestKept = 5_000_000
const mostKept = 20_000_000

interface Task {
  tell(page: Page): void
  finish(reply: Reply): void
}

/** `value` is what the page sent; without it the page has closed or took too long. */
type Reply = { value: unknown; error?: string } | 'closed' | 'late'

/** Work that only a page can do: reading a document's text and looking at a video. */
export class PageWork {
  private readonly tasks = new Map<string, Task>()
  /**
   * Texts by file, the newest last. The model reads a long document in many parts, and searches a folder of them again and
   * again: each time the page would need seconds.
   */
  private readonly texts = new Map<string, string>()

  /** `receiver` names the page to ask when the given one may have gone. */
  constructor(private readonly receiver: (page: Page) => Page | null) {}

  /** The text of a PDF, Word, Excel or PowerPoint file. */
  async readDocument(page: Page, name: string, bytes: Uint8Array): Promise<string> {
    const reply = await this.ask(page, chatNews.onExtractRequest, id => ({ id, name, bytes }), timeLimitMs)
    if (reply === 'closed') throw new Error(translate('窗口已关闭'))
    if (reply === 'late') throw new Error(translate('提取文字超时'))
    if (typeof reply.value !== 'string') throw new Error(reply.error || translate('无法提取文字'))
    return reply.value
  }

  /** `unreadable` keeps why files can't be read, for who would try them again: one may hold up its reader for a minute. */
  async readDocumentFile(page: Page, path: string, unreadable: Map<string, unknown>): Promise<string> {
    const { size, mtimeMs } = await stat(path)
    if (size > largestDocument) throw new Error(translate('文件太大，无法提取文字'))
    const file = `${path} ${size} ${mtimeMs}`
    if (unreadable.has(file)) throw unreadable.get(file)
    const text =
      this.texts.get(file) ??
      (await this.readDocument(page, basename(path), await readFile(path)).catch(error => {
        if (this.receiver(page)) unreadable.set(file, error)
        throw error
      }))
    this.texts.delete(file)
    if (text.length < longestKept) this.texts.set(file, text)
    let length = [...this.texts.values()].reduce((sum, one) => sum + one.length, 0)
    for (const [oldest, { length: own }] of this.texts) {
      if (length <= mostKept) break
      this.texts.delete(oldest)
      length -= own
    }
    return text
  }

  /** Null when the page can't tell. */
  async videoFacts(page: Page, src: string, limitMs = timeLimitMs): Promise<VideoFacts | null> {
    const reply = await this.ask(page, chatNews.onFactsRequest, id => ({ id, src }), limitMs)
    return typeof reply === 'object' && isVideoFacts(reply.value) ? reply.value : null
  }

  /** What a page has found out. False when nobody waits for it any more. */
  answer(id: string, value: unknown, error?: string): boolean {
    const task = this.tasks.get(id)
    task?.finish({ value, ...(error && { error }) })
    return this.tasks.delete(id)
  }

  /** Hands everything unfinished to a page that has just been loaded. */
  handOver(page: Page): void {
    for (const task of this.tasks.values()) task.tell(page)
  }

  private ask<Payload>(
    page: Page,
    news: Tell<Payload>,
    payloadOf: (id: string) => Payload,
    limitMs: number,
  ): Promise<Reply> {
    const receiver = this.receiver(page)
    if (!receiver) return Promise.resolve('closed')
    const id = randomId()
    const payload = payloadOf(id)
    const reply = new Promise<Reply>(finish => {
      const tell = (asked: Page) => void tellPage(asked, news, payload)
      this.tasks.set(id, { tell, finish })
      tell(receiver)
    })
    return within(limitMs, reply, () => 'late' as const).finally(() => this.tasks.delete(id))
  }
}

function isVideoFacts(value: unknown): value is VideoFacts {
  return typeof value === 'object' && value !== null && 'frames' in value && Array.isArray(value.frames)
}
