import { isMediaModel } from '../../../shared/models/model-kinds'
import type { AnsweredCall } from '../model-call'
import type { AnswerWriter } from './answer-writer'
import { DataUrlRewriter } from './data-url-rewriter'
import { MediaLinkRewriter } from './media-link-rewriter'
import { ThinkTagSplitter } from './think-tags'

/** The way of an answer's text to the user: media in it are stored, thinking is told apart. */
export class AnswerText {
  private readonly dataUrls: DataUrlRewriter
  private readonly links: MediaLinkRewriter | null
  private readonly tags = new ThinkTagSplitter()

  constructor(
    private readonly call: Pick<AnsweredCall, 'request' | 'sink'>,
    private readonly writer: AnswerWriter,
  ) {
    this.dataUrls = new DataUrlRewriter(call.sink)
    this.links = isMediaModel(call.request.model) ? new MediaLinkRewriter(call.sink) : null
  }

  async push(text: string): Promise<void> {
    const stored = await this.dataUrls.push(text)
    this.writer.sorted(this.tags.push(this.links ? await this.links.push(stored) : stored))
  }

  /** Shows what was held back, so that what comes next stands behind it. */
  async flush(): Promise<void> {
    const rest = await this.dataUrls.flush()
    const text = this.links ? (await this.links.push(rest)) + this.links.flush() : rest
    this.writer.sorted([...this.tags.push(text), ...this.tags.flush()])
  }

  async media(address: string): Promise<void> {
    await this.flush()
    this.writer.begin()
    this.writer.text(await this.call.sink.toMarkdown(address))
  }
}
