import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { within } from '../../shared/pacing/within'
import { translate } from '../../shared/texts/translate'
import { modeOf, termsOf } from '../../shared/tools/leave'
import { Refusal } from '../../shared/tools/tool-failure'
import type { ToolCard, Turn } from '../chat'
import { typedTexts } from '../models'
import { isInOwnNetwork } from '../shell'

/** The commands that conversations have started. */
interface Commands {
  shellsOf(convId: string): readonly { command: string; status: string; output(): string }[]
}

/**
 * Pages of this computer and its network. They may be private, and no page from outside is to lead the model there: the
 * user is asked once in a conversation, unless they have named the address or a command of the conversation serves it.
 */
export class Nearby {
  /** What the user has said in each conversation, word by word. */
  private readonly heard = new Map<string, Set<string>>()
  /** By conversation and place. */
  private readonly answers = new Map<string, Promise<boolean>>()

  constructor(private readonly commands: Commands) {}

  listen({ sub, convId, messages }: Turn): void {
    if (!sub) this.hear(convId, ...typedTexts(messages)) // an agent is told by the model
  }

  hear(convId: string, ...texts: string[]): void {
    this.heard.set(convId, new Set([...(this.heard.get(convId) ?? []), ...texts.flatMap(wordsIn)]))
  }

  /** Fails when the user doesn't want the model to read what is there. */
  async assertOpen(address: string, turn: Turn, { approve }: Pick<ToolCard, 'approve'>): Promise<void> {
    if (modeOf(turn) === 'full' || !/^https?:/i.test(address)) return
    const url = new URL(address)
    if (!(await isNearby(url.hostname))) return
    this.listen(turn) // the user may have added something
    const { convId } = turn
    const place = placeOf(url)
    const isServed = this.commands
      .shellsOf(convId)
      .some(task => task.status === 'running' && wordsIn(`${task.command}\n${task.output()}`).includes(place))
    if (isServed || this.heard.get(convId)?.has(place)) return

    const key = `${convId} ${place}`
    const known = this.answers.get(key)
    const answer =
      known ??
      approve({
        risk: 'read',
        scope: `address:${place}`,
        // The answer holds for the conversation. Only a scheduled task can be given more.
        once: termsOf(turn).taskId === undefined,
        title: translate('打开 {0}', url.host),
        detail: translate('这个地址在你的电脑或你的网络里。读到的内容会发给模型；这次对话里只问一次'),
      })
    this.answers.set(key, answer)
    if (await answer) return
    this.answers.delete(key)
    throw new Refusal(
      translate('你没有同意'),
      `the user did not allow reading ${url.host}, which is on their own computer or network. Don't try it another way; ask what they want.`,
      true,
    )
  }
}

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\w-]+(?:\.[\w-]+)*/g) ?? []

/** What it is called by. Programs of this computer are told apart by their ports, and it has many names. */
const placeOf = ({ hostname, port }: URL) => (/localhost\.?$|^127\.|^0\.|^\[::/.test(hostname) && port) || hostname

const lookupTakesMs = 3000

async function isNearby(hostname: string): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$|\.$/g, '')
  if (/(^|\.)localhost$/.test(host)) return true
  const found = isIP(host) ? [{ address: host }] : lookup(host, { all: true }).catch(() => []) // a proxy may know it
  const addresses = await within(lookupTakesMs, Promise.resolve(found), () => [])
  return addresses.some(({ address }) => isInOwnNetwork(address))
}
