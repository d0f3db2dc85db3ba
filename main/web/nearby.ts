import { isIP } from 'node:net'
import type { Net, PageSource } from '../../desktop'
import { translate } from '../../shared/texts/translate'
import { modeOf, termsOf } from '../../shared/tools/leave'
import { Refusal } from '../../shared/tools/tool-failure'
import type { ToolCard, Turn } from '../chat'
import { typedTexts } from '../models'
import { addressesOfName, isInOwnNetwork } from '../shell'
import { hostOf, isThisComputer, placeOf, placesIn } from './places'

/** The commands that conversations have started. */
interface Commands {
  shellsOf(convId: string): readonly { command: string; status: string; output(): string }[]
}

/**
 * Pages of this computer and its network. They may be private, and no page from outside is to lead the model there: the
 * user is asked once in a conversation, unless they have named the address or a command of the conversation serves it.
 * What counts is the address that an answer came from: a name can lead anywhere, and elsewhere the next moment.
 */
export class Nearby {
  /** The places that the user has named in each conversation. */
  private readonly heard = new Map<string, Set<string>>()
  /** By conversation and place. A no holds until the user names the place. */
  private readonly answers = new Map<string, Promise<boolean>>()
  /** Names that have led out of here. Who named one of them meant no page of this network. */
  private readonly outside = new Set<string>()

  constructor(
    private readonly commands: Commands,
    private readonly net: Pick<Net, 'addressesOf'>,
  ) {}

  listen(turn: Turn): void {
    const { sub, convId, messages } = turn
    // An agent is told by the model, and a reminder may be. A scheduled task has the user's words.
    if (!sub) this.hear(convId, ...typedTexts(messages, { byTimer: termsOf(turn).taskId !== undefined }))
  }

  hear(convId: string, ...texts: string[]): void {
    this.heard.set(convId, new Set([...(this.heard.get(convId) ?? []), ...texts.flatMap(text => placesIn(text))]))
  }

  /**
   * Fails when the user doesn't want the model to read what these answered. The first is the page itself: what one of
   * this network has loaded besides is its own business.
   */
  async assertOpen([page, ...parts]: PageSource[], turn: Turn, card: Pick<ToolCard, 'approve'>): Promise<void> {
    if (!page || modeOf(turn) === 'full') return
    if (await this.isNearby(page)) return this.assertPlaceOpen(page, turn, card)
    for (const part of parts) {
      if (await this.isNearby(part, false)) await this.assertPlaceOpen(part, turn, card, hostOf(page.address))
    }
  }

  /** Whether the model may read what is there, without a question. */
  async isOpen(address: string, turn: Turn): Promise<boolean> {
    this.listen(turn)
    return modeOf(turn) === 'full' || !(await this.isNearby({ address })) || this.isNamed(address, turn.convId)
  }

  private async assertPlaceOpen(
    { address }: PageSource,
    turn: Turn,
    { approve }: Pick<ToolCard, 'approve'>,
    reader?: string,
  ): Promise<void> {
    this.listen(turn) // the user may have added something
    if (this.isNamed(address, turn.convId)) return
    const { host } = new URL(address)
    const place = placeOf(address)
    const key = `${turn.convId} ${place}`
    const why = translate('这个地址在你的电脑或你的网络里。读到的内容会发给模型；这次对话里只问一次')
    const answer =
      this.answers.get(key) ??
      approve({
        risk: 'read',
        scope: `address:${place}`,
        // The answer holds for the conversation. Only a scheduled task can be given more.
        once: termsOf(turn).taskId === undefined,
        title: reader ? translate('打开 {0}，{1} 从那里加载了内容', host, reader) : translate('打开 {0}', host),
        detail: why,
      })
    this.answers.set(key, answer)
    if (await answer) return
    if (turn.signal.aborted) this.answers.delete(key) // nobody has said no
    throw new Refusal(
      translate('你没有同意'),
      `the user did not allow reading ${host}, which is on their own computer or network. It stays closed until they name that address themselves.`,
      true,
    )
  }

  /** By the user, or by a command that serves it. */
  private isNamed(address: string, convId: string): boolean {
    const place = placeOf(address)
    const isServed = this.commands
      .shellsOf(convId)
      .some(task => task.status === 'running' && placesIn(`${task.command}\n${task.output()}`, true).includes(place))
    return isServed || (!this.outside.has(place) && this.heard.get(convId)?.has(place) === true)
  }

  /** Of a name whose answer came through a proxy, or is still to come, its own addresses have to do. */
  private async isNearby(source: PageSource, looksUp = true): Promise<boolean> {
    const { address, from } = source
    if (!/^(?:http|ws)s?:/i.test(address)) return false
    const host = hostOf(address)
    if (isThisComputer(host)) return true
    const found = isIP(host) ? [host] : from ? [from] : this.net.addressesOf(host)
    const addresses = found.length > 0 || !looksUp ? found : await addressesOfName(host)
    const near = addresses.find(isInOwnNetwork)
    if (near)
      source.from = near // a page that is kept stays what it is, wherever its name leads by then
    else if (addresses.length > 0) this.outside.add(placeOf(address))
    return near !== undefined
  }
}
