import type { Net } from '../../../desktop'
import { attachmentUrl } from '../../../shared/conversation'
import { mediaKindLabel, mediaMarkdown } from '../../../shared/media/media-markdown'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { AttachmentStore } from '../data/attachment-store'
import { extensionOfType } from './content-types'
import { decodeDataUrl } from './data-url'
import { bodyWithin } from './limited-body'
import { type MediaFacts, probeMedia, sniffMediaExtension } from './probe-media'
import { wavOf } from './wav'

interface SinkServices {
  attachments: AttachmentStore
  platform: { net: Pick<Net, 'fetch'> }
}

const largestDownload = 500 * 1024 * 1024
/** Anything shorter is no file, but an error in few words. */
const smallestFile = 16

/**
 * Keeps the media that services make as attachments, so that a conversation never holds megabytes of text nor depends on
 * an address that expires. One for each turn or generation. What it returns as Markdown shows the stored file; a medium
 * that cannot be kept gives an empty text.
 */
export class MediaSink {
  private made: MediaFacts[] = []
  private speech: string[] = []

  constructor(
    private readonly services: SinkServices,
    private readonly signal: AbortSignal,
  ) {}

  /** What was saved since the last call. */
  take(): MediaFacts[] {
    const { made } = this
    this.made = []
    return made
  }

  /** Of the medium saved last. */
  get last(): MediaFacts | undefined {
    return this.made.at(-1)
  }

  /** Answers the stored name. */
  save(bytes: Uint8Array, extension: string): string {
    this.note(bytes, extension)
    return this.services.attachments.saveAttachmentSync(`media.${extension}`, bytes)
  }

  keep(bytes: Uint8Array, alt: string, extension = 'mp4'): string {
    if (bytes.length < smallestFile) return ''
    return this.ref(this.save(bytes, sniffMediaExtension(bytes) ?? extension), alt)
  }

  ref(storedName: string, alt?: string): string {
    const kind = mediaKindOf(storedName) ?? 'image'
    return mediaMarkdown(attachmentUrl(storedName), alt ?? mediaKindLabel(kind))
  }

  /** Answers the stored name, or null when there is no file in it. */
  saveDataUrl(address: string): string | null {
    const data = decodeDataUrl(address)
    if (!data || data.bytes.length < smallestFile) return null
    try {
      return this.save(data.bytes, sniffMediaExtension(data.bytes) ?? extensionOfType(data.type) ?? 'bin')
    } catch {
      return null // the answer goes on without it
    }
  }

  /** Answers the stored name, or null for what cannot be had or is no medium: a page, an error, too much. */
  async fetchRemote(address: string): Promise<string | null> {
    const kind = mediaKindOf(address)
    try {
      const response = await this.services.platform.net.fetch(address, {
        signal: this.signal,
        timeoutMs: kind === 'video' ? 300_000 : 90_000,
      })
      const type = response.headers.get('content-type') ?? ''
      if (!response.ok || /^(text|application\/(json|xml|javascript))/i.test(type)) {
        await response.body?.cancel()
        return null
      }
      const bytes = await bodyWithin(largestDownload, response)
      if (!bytes || bytes.length < smallestFile) return null
      const named = kind ? address.replace(/[?#].*$/s, '').match(/\.(\w{1,5})$/)?.[1] : undefined
      const extension = sniffMediaExtension(bytes) ?? extensionOfType(type) ?? named?.toLowerCase()
      if (!extension) return null
      this.note(bytes, extension)
      return await this.services.attachments.saveAttachment(`media.${extension}`, bytes)
    } catch {
      return null
    }
  }

  /** A web address that cannot be fetched is shown from where it is. */
  async toMarkdown(address: string, alt?: string): Promise<string> {
    if (/^\s*data:/i.test(address)) {
      const stored = this.saveDataUrl(address)
      return stored ? this.ref(stored, alt) : ''
    }
    if (!/^https?:\/\//i.test(address)) return ''
    const stored = await this.fetchRemote(address)
    return stored
      ? this.ref(stored, alt)
      : mediaMarkdown(address, alt ?? mediaKindLabel(mediaKindOf(address) ?? 'image'))
  }

  /** One more piece of speech, in base64. */
  pushAudio(piece: string): void {
    this.speech.push(piece)
  }

  /** The speech so far. Without a header it is raw sound, as some services stream it. */
  flushAudio(): string {
    const bytes = Buffer.from(this.speech.join(''), 'base64')
    this.speech = []
    if (bytes.length < smallestFile) return ''
    const known = sniffMediaExtension(bytes)
    return this.ref(known ? this.save(bytes, known) : this.save(wavOf(bytes), 'wav'))
  }

  private note(bytes: Uint8Array, extension: string): void {
    const kind = mediaKindOf(`media.${extension}`)
    const facts = probeMedia(bytes) ?? (kind && { kind })
    if (facts) this.made.push(facts)
  }
}
