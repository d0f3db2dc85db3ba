import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { AnswerMedia } from '../model-call'

const words = String.raw`\[([^[\]\n]{0,5000})\]`
const target = (address: string) => String.raw`\(\s*<?(${address})>?(?:\s+(?:"[^"\n]*"|'[^'\n]*'))?\s*\)`
const web = String.raw`https?:\/\/[^\s)>]+`
const webOrStored = String.raw`${web}|zivel-file:[^\s)>]+`

const link = new RegExp(`^(!?)${words}${target(webOrStored)}`, 'i')
/** A picture that leads somewhere when it is clicked. */
const linkedPicture = new RegExp(
  String.raw`^\[\s*(!${words}${target(webOrStored)})\s*\]${target(String.raw`[^\s)>]*`)}`,
  'i',
)
/** A picture may go on to the end of its line. Of other brackets it is soon clear that they are no link. */
const unfinished =
  /^(?:(?:\[\s*)?!(?:\[[^\n]{0,5000})?|\[[^\]\n]{0,300}(?:\](?:\([^)"\n]{0,4000}(?:"[^"\n]{0,300}"?)?)?)?)$/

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
      const [linked, still, name, stillAddress = '', leadsTo = ''] = linkedPicture.exec(rest) ?? []
      const [all, picture, alt, address = ''] = link.exec(rest) ?? []
      if (linked) {
        const isFilm = /video|audio/.test(mediaKindOf(leadsTo) ?? '')
        output += (await this.media.toMarkdown(isFilm ? leadsTo : stillAddress, name || undefined)) || still
        rest = rest.slice(linked.length)
      } else if (all) {
        output += ((picture || mediaKindOf(address)) && (await this.media.toMarkdown(address, alt || undefined))) || all
        rest = rest.slice(all.length)
      } else if (unfinished.test(rest)) {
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
