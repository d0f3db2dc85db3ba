import { attachmentUrl } from '../../../shared/chat/conversation'
import { mediaKindLabel, mediaMarkdown } from '../../../shared/media/media-markdown'
import type { MediaKind } from '../../../shared/models/model-kinds'
import type { AnswerMedia } from '../model-call'

const beginning = /data:(image|video|audio)\//i
/** The end of a text that may go on as a beginning. */
const halfBeginning = /(d|da|dat|data|data:[a-z]{0,5})$/i
const header = /^data:(image|video|audio)\/[\w.+-]+(;[\w-]+=[\w.-]*)*;base64,/i
const halfHeader = /^data:[\w/.+;=,-]*$/i
const longestHeader = 120
const shortestData = 64
/** Code that names a picture: an attribute, a style, a string. */
const inCode = /(["'`]|url\(\s*)$/i
/** A small icon in a page that the model writes. Pictures that it was asked for are longer. */
const longestInCode = 10_000

/**
 * Takes pictures, videos and sounds out of the text that a model writes them into as data URLs, and puts the stored
 * copies in their place. Megabytes of letters would otherwise run through the window and stay in the conversation.
 */
export class DataUrlRewriter {
  /** May be the start of a data URL. */
  private held = ''
  /** The data URL that is just coming in, piece by piece. */
  private open: { header: string; kind: MediaKind; pieces: string[] } | null = null
  /** The last letters that were let through. */
  private before = ''

  constructor(private readonly media: Pick<AnswerMedia, 'saveDataUrl'>) {}

  async push(text: string): Promise<string> {
    let output = ''
    const release = (piece: string) => {
      output += piece
      this.before = (this.before + piece).slice(-16)
    }
    let rest = this.held + text
    this.held = ''
    while (rest) {
      if (this.open) {
        const end = rest.search(/[^A-Za-z0-9+/=_\-\s]/)
        this.open.pieces.push(end < 0 ? rest : rest.slice(0, end))
        if (end < 0) break
        rest = rest.slice(end)
        release(await this.close(this.open))
        continue
      }
      const at = rest.search(beginning)
      if (at < 0) {
        this.held = halfBeginning.exec(rest)?.[0] ?? ''
        release(rest.slice(0, rest.length - this.held.length))
        break
      }
      release(rest.slice(0, at))
      rest = rest.slice(at)
      const [found = '', kind = ''] = header.exec(rest) ?? []
      if (found) {
        this.open = { header: found, kind: kind.toLowerCase() as MediaKind, pieces: [] }
        rest = rest.slice(found.length)
      } else if (rest.length < longestHeader && halfHeader.test(rest)) {
        this.held = rest
        break
      } else {
        release(rest.slice(0, 5))
        rest = rest.slice(5)
      }
    }
    return output
  }

  async flush(): Promise<string> {
    const rest = this.open ? await this.close(this.open) : this.held
    this.held = ''
    return rest
  }

  private async close({ header, kind, pieces }: NonNullable<DataUrlRewriter['open']>): Promise<string> {
    this.open = null
    const all = pieces.join('')
    const length = dataLength(all)
    const data = all.slice(0, length).replace(/\s/g, '')
    const behind = all.slice(length)
    if (data.length < shortestData || (data.length < longestInCode && inCode.test(this.before))) return header + all
    const name = await this.media.saveDataUrl(header + data)
    if (!name) return behind
    // The data URL was the target of a link: only that is replaced.
    if (/\]\(\s*<?$/.test(this.before)) return attachmentUrl(name) + behind
    return mediaMarkdown(attachmentUrl(name), mediaKindLabel(kind)) + behind
  }
}

/** Words behind the data look like more of it. Data goes on after a blank only where it is broken into equal lines. */
function dataLength(text: string): number {
  const lines = [...text.matchAll(/\S+/g)]
  const [first] = lines
  if (!first) return 0
  const last = lines.findIndex(line => line[0].length !== first[0].length)
  const end = lines[last < 0 ? lines.length - 1 : last > 1 ? last : 0] ?? first
  return end.index + end[0].length
}
