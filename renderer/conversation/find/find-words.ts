import { activeVariant, type Message } from '../../../shared/conversation'
import { searchable } from '../../../shared/plain-signs'

/** Messages are never changed, only replaced. */
const texts = new WeakMap<Message, string>()

/** Ids of the messages that hold the words, oldest first. */
export function messagesWith(words: string, messages: readonly Message[]): string[] {
  const wanted = searchable(words.trim())
  return wanted ? messages.filter(message => textOf(message).includes(wanted)).map(({ id }) => id) : []
}

/** How far down in a message they begin, from 0 to 1. */
export function shareBefore(words: string, message: Message): number {
  const text = textOf(message)
  return Math.max(0, text.indexOf(searchable(words.trim()))) / text.length
}

function textOf(message: Message): string {
  const known = texts.get(message)
  if (known !== undefined) return known
  const said =
    message.role === 'user'
      ? [message.text, ...(message.attachments ?? []).map(({ name }) => name)]
      : (activeVariant(message)?.parts ?? []).map(part =>
          part.type === 'text' || part.type === 'steer' ? part.text : '',
        )
  const text = searchable(withoutMarks(said.join('\n')))
  texts.set(message, text)
  return text
}

/** Words in bold are found together with those beside them. */
const withoutMarks = (text: string) => text.replace(/\*\*|`/g, '')

/** Where the words stand in what is drawn, also when a part of them is bold. */
export function rangesOf(words: string, element: Element): Range[] {
  const wanted = searchable(words.trim())
  if (!wanted) return []
  const nodes: { node: Node; start: number }[] = []
  let text = ''
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode
    nodes.push({ node, start: text.length })
    text += node.nodeValue ?? ''
  }
  const plain = searchable(text)
  if (plain.length !== text.length) return [] // signs made of several: the places would be wrong
  const ranges: Range[] = []
  for (
    let at = plain.indexOf(wanted);
    at >= 0 && ranges.length < mostMarked;
    at = plain.indexOf(wanted, at + wanted.length)
  ) {
    const [first, last] = [at, at + wanted.length - 1].map(place => nodes.findLast(({ start }) => start <= place))
    if (!first || !last) continue
    const range = document.createRange()
    range.setStart(first.node, at - first.start)
    range.setEnd(last.node, at + wanted.length - last.start)
    ranges.push(range)
  }
  return ranges
}

const mostMarked = 500
