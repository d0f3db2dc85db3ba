import { open, readFile, rm, writeFile } from 'node:fs/promises'
import type { Net, Pictures } from '../../../desktop'
import { isWebAddress } from '../../../shared/basics/addresses'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { mediaKindLabel, mediaMarkdown } from '../../../shared/media/media-markdown'
import { wavOf } from '../../../shared/media/wav'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { AttachmentStore } from '../data/attachments/attachment-store'
import { isDiskFull } from '../disk/late-writes'
import { fetchFor } from '../own-networks'
import { extensionOfType } from './content-types'
import { openDataUrl } from './data-url'
import { type MediaFacts, probeMediaFile, sniffMediaExtension } from './probe-media'

interface SinkServices {
  attachments: AttachmentStore
  platform: { net: Pick<Net, 'fetch' | 'addressesOf'>; pictures: Pick<Pictures, 'decode'> }
}

/** A file's bytes, at once or as they come. */
type Content = Uint8Array | Iterable<Uint8Array> | AsyncIterable<Uint8Array>

const largestDownload = 500 * 1024 * 1024
/** Anything shorter is no file, but an error in few words. */
const smallestFile = 16

/**
 * Keeps the media that services make as attachments, so that a conversation never holds megabytes of text nor depends on
 * an address that expires. One for each turn or generation. What it returns as Markdown shows the stored file; a medium
 * that cannot be kept gives an empty text. Everything goes to the disk in pieces, while the program goes on.
 */
export class MediaSink {
  private made: MediaFacts[] = []
  private speech: string[] = []
  /** The service has said that it sends raw sound, which may begin like any file. */
  private speechIsRaw = false

  constructor(
    private readonly services: SinkServices,
    private readonly signal: AbortSignal,
    /** The address of the service whose answers it keeps. */
    private readonly service = '',
    /** Resolves when a full disk may have room again. Without it, what finds no room is given up. */
    private readonly waitForRoom?: () => Promise<void>,
  ) {}

  /** Does it again as long as the disk is full: what a service has made is paid for. */
  async withRoom<Result>(work: () => Promise<Result>): Promise<Result> {
    for (;;) {
      try {
        return await work()
      } catch (error) {
        if (!this.waitForRoom || !isDiskFull(error)) throw error
        await this.waitForRoom()
      }
    }
  }

  /** What was saved since the last call. */
  take(): MediaFacts[] {
    const { made } = this
    this.made = []
    return made
  }

  /** The facts of the medium saved last. */
  get last(): MediaFacts | undefined {
    return this.made.at(-1)
  }

  /** Saves a medium and answers how the text refers to it. `extension` is for bytes that don't tell what they are. */
  async keep(content: Content, alt: string, extension = 'mp4'): Promise<string> {
    const stored = await this.save(content, extension)
    return stored ? this.ref(stored, alt) : ''
  }

  /** Keeps what was written to `attachments.draftPath()`, such as a download. The draft is gone afterwards. */
  async keepDraft(draft: string, alt: string, extension = 'mp4'): Promise<string> {
    const stored = await this.adopt(draft, extension)
    return stored ? this.ref(stored, alt) : ''
  }

  /** Answers the stored name, or null when it is no file, or of no known kind while none is given. */
  async save(content: Content, extension?: string): Promise<string | null> {
    const draft = this.services.attachments.draftPath()
    try {
      await writeFile(draft, content, { mode: 0o600, flush: true })
    } catch (error) {
      await rm(draft, { force: true })
      throw error
    }
    return this.adopt(draft, extension)
  }

  ref(storedName: string, alt?: string): string {
    const kind = mediaKindOf(storedName) ?? 'image'
    return mediaMarkdown(attachmentUrl(storedName), alt ?? mediaKindLabel(kind))
  }

  /** Answers the stored name, or null when there is no file in it. */
  async saveDataUrl(address: string): Promise<string | null> {
    const save = async () => {
      const data = openDataUrl(address)
      return data && this.save(data.pieces, extensionOfType(data.type) ?? 'bin')
    }
    return this.withRoom(save).catch(() => null) // the answer goes on without it
  }

  /** Answers the stored name, or null for what cannot be had or is no medium: a page, an error, too much. */
  fetchRemote(address: string, service = this.service): Promise<string | null> {
    return this.withRoom(() => this.fetch(address, service)).catch(() => null)
  }

  private async fetch(address: string, service: string): Promise<string | null> {
    const kind = mediaKindOf(address)
    const response = await fetchFor(service, this.services.platform.net)(address, {
      signal: this.signal,
      timeoutMs: kind === 'video' ? 300_000 : 90_000,
    })
    const type = response.headers.get('content-type') ?? ''
    const isTooLarge = Number(response.headers.get('content-length')) > largestDownload
    if (!response.ok || isTooLarge || /^(text|application\/(json|xml|javascript))/i.test(type)) {
      await response.body?.cancel()
      return null
    }
    const named = kind ? address.replace(/[?#].*$/s, '').match(/\.(\w{1,5})$/)?.[1] : undefined
    return await this.save(piecesWithin(largestDownload, response), extensionOfType(type) ?? named?.toLowerCase())
  }

  /** A web address that cannot be fetched is shown from where it is. */
  async toMarkdown(address: string, alt?: string): Promise<string> {
    if (/^\s*data:/i.test(address)) {
      const stored = await this.saveDataUrl(address)
      return stored ? this.ref(stored, alt) : ''
    }
    if (!isWebAddress(address)) return ''
    const stored = await this.fetchRemote(address)
    return stored
      ? this.ref(stored, alt)
      : mediaMarkdown(address, alt ?? mediaKindLabel(mediaKindOf(address) ?? 'image'))
  }

  /** One more piece of speech, in base64. */
  pushAudio(piece: string, format = ''): void {
    this.speech.push(piece)
    this.speechIsRaw ||= /^pcm/i.test(format)
  }

  /** The speech so far. Without a header it is raw sound, as some services stream it. */
  async flushAudio(): Promise<string> {
    // Some services encode each piece for itself, and decoding ends at the first "=".
    const whole = this.speech.join('').match(/[^=]+=*/g) ?? []
    const bytes = Buffer.concat(whole.map(text => Buffer.from(text, 'base64')))
    this.speech = []
    if (bytes.length < smallestFile) return ''
    const stored = await this.save(!this.speechIsRaw && sniffMediaExtension(bytes) ? bytes : wavOf(bytes))
    return stored ? this.ref(stored) : ''
  }

  /** No page shows TIFF, so the draft becomes a PNG. */
  private async makeShowable(draft: string): Promise<void> {
    if (!/^(II\*\0|MM\0\*)/.test(await startOf(draft))) return
    const picture = await this.services.platform.pictures.decode(await readFile(draft))
    if (!picture.empty) await writeFile(draft, await picture.png())
  }

  private async adopt(draft: string, otherwise?: string): Promise<string | null> {
    try {
      await this.makeShowable(draft)
      const probed = await probeMediaFile(draft)
      const extension = probed.extension ?? otherwise
      if (!extension || probed.length < smallestFile) return null
      const stored = await this.services.attachments.adoptAttachment(`media.${extension}`, draft)
      const kind = mediaKindOf(stored)
      const facts = probed.facts ?? (kind && { kind })
      if (facts) this.made.push(facts)
      return stored
    } finally {
      await rm(draft, { force: true })
    }
  }
}

async function startOf(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0)
    return buffer.toString('latin1', 0, bytesRead)
  } finally {
    await file.close()
  }
}

/** The length that a server announces may be missing or wrong. */
async function* piecesWithin(limit: number, response: Response): AsyncIterable<Uint8Array> {
  let length = 0
  for await (const piece of response.body ?? []) {
    length += piece.length
    if (length > limit) throw new Error(`more than ${limit} bytes`)
    yield piece
  }
}
