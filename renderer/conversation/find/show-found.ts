import type { Message } from '../../../shared/conversation'
import type { ThreadScroll } from '../thread-scroll'
import { rangesOf, shareBefore } from './find-words'

/** The name under which the style sheet knows the marked words. */
const marked = 'found-words'

export function forgetFound(): void {
  CSS.highlights.delete(marked)
}

/** Brings the words in a message into view, and marks them. False where they are not drawn: then its start is shown. */
export async function showFound(
  words: string,
  message: Message,
  slot: HTMLElement,
  scroll: ThreadScroll,
): Promise<boolean> {
  let ranges = mark(words, slot)
  const comeNear = async (element: HTMLElement) => {
    await scroll.jumpTo(element) // far away, it is only a gap
    await drawn()
    ranges = mark(words, slot)
  }
  if (!slot.firstElementChild) await comeNear(slot)
  const more = slot.querySelector<HTMLElement>('.user-more[aria-expanded="false"]')
  if (more && isClipped(ranges[0], slot.querySelector('.clamped'))) {
    more.click()
    await drawn()
    ranges = mark(words, slot)
  }
  const pieces = [...slot.querySelectorAll<HTMLElement>('.user-piece')]
  const piece = pieces[Math.floor(shareBefore(words, message) * (pieces.length + 1)) - 1]
  if (!ranges[0] && piece) await comeNear(piece)
  await scroll.jumpTo(ranges[0] ?? slot, ranges[0] ? 'middle' : 'top')
  return ranges.length > 0
}

function mark(words: string, slot: Element): Range[] {
  const ranges = rangesOf(words, slot)
  CSS.highlights.set(marked, new Highlight(...ranges))
  return ranges
}

/** A long message of the user shows only its beginning. */
function isClipped(range: Range | undefined, box: Element | null): boolean {
  return !range || !box || range.getBoundingClientRect().bottom > box.getBoundingClientRect().bottom
}

const drawn = () => new Promise<void>(done => requestAnimationFrame(() => requestAnimationFrame(() => done())))
