import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { AnswerMedia } from '../model-call'

const link = /^(!?)\[([^\]\n]{0,300})\]\(\s*<?(https?:\/\/[^\s)>]+)>?\s*\)/i
const halfLink = /^!?(\[[^\]\n]{0,300}(\](\([^)\n]{0,4000})?)?)?$/

/** Models that make media often answer with links that soon expire: they are exchanged for stored copies. */
export class MediaLinkRewriter {
  /** May be the start of a link. */
  private held = ''

  constructor(private readonly media: Pick<AnswerMedia, 'toMarkdown'>) {}

  async push(text: string): Promise<string> {
    let output = ''
    let rest = this.held + text
    this.held = ''
    while (rest) {
      const at = rest.search(/!?\[|!$/)
      output += at < 0 ? rest : rest.slice(0, at)
      if (at < 0) break
      rest = rest.slice(at)
      const [all, picture, alt, address = ''] = link.exec(rest) ?? []
      if (all) {
        output += ((picture || mediaKindOf(address)) && (await this.media.toMarkdown(address, alt || undefined))) || all
        rest = rest.slice(all.length)
      } else if (halfLink.test(rest)) {
        this.held = rest
        break
      } else {
        output += rest[0]
        rest = rest.slice(1)
      }
    }
    return output
  }

  flush(): string {
    const rest = this.held
    this.held = ''
    return rest
  }
}
