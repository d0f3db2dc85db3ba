import { bareLetters } from '../../../../../shared/basics/values'
import { namesSpeaker } from '../../../../../shared/slides/names'
import { event, isMeeting, isUnfinished } from '../../../../../shared/slides/old-talk'
import { type Leaf, leavesOf, treeOf } from './leaves'
import type { OwnSlides } from './own-slides'

const longest = 60

/** Behind "@" or "www.", up to the first dot. */
const address = /(?<=@|www\.)[\p{L}\p{N}-]{4,}(?=\.)/gu

/**
 * The company's name, as it stands beside the title of its cover in a text of its own. It is the company's, and not of the
 * old talk, if its layouts have it too, its address is made of it, most slides begin a line with it, or the last page shows
 * the same.
 */
export function houseNames({ sheets, read }: OwnSlides): string[] {
  const [cover = [], ...others] = read.map(({ leaves }) => leaves)
  const names = besideTitle(cover)
  if (names.length === 0) return []
  const saidOn = (leaves: Leaf[]) => leaves.map(({ words }) => bareLetters(words))
  const onSheets = sheets.flatMap(({ master, layouts }) =>
    [master, ...layouts].flatMap(({ xml }) => saidOn(leavesOf(treeOf(xml)))),
  )
  const onOthers = others.map(saidOn)
  const addresses = [cover, ...others].flat().flatMap(({ words }) => words.toLowerCase().match(address) ?? [])
  const isOfHouse = ({ words }: Leaf) => {
    const name = bareLetters(words)
    const isInAddress = (one: string) =>
      one.startsWith(name) || (name.startsWith(one) && one.length > leastOfName * name.length)
    return (
      onSheets.some(said => said.startsWith(name)) ||
      addresses.map(bareLetters).some(isInAddress) ||
      onOthers.filter(all => all.some(said => said.startsWith(name))).length > 0.6 * others.length ||
      (!!onOthers.at(-1)?.includes(name) && !namesSpeaker(words, [words]))
    )
  }
  return names.filter(isOfHouse).map(({ lines }) => lines)
}

/** "Owl Valley Trust" may write from owlvalley.example. */
const leastOfName = 0.4

function besideTitle(leaves: Leaf[]): Leaf[] {
  // Only a title without a place says itself how large it is.
  const hasTitle = leaves.some(({ isTitle }) => isTitle)
  const largest = hasTitle ? Infinity : Math.max(...leaves.map(({ words, size }) => (words ? size : 0)))
  return leaves.filter(({ kind, words, size, isTitle, isPlaced, isAslant }) => {
    const isOfTalk = /[\d@]|lorem|ipsum/i.test(words) || isMeeting(words) || event.test(words) || isUnfinished(words)
    const isSmall = kind === 'words' && !isTitle && size < largest && words.length <= longest
    return isSmall && !isPlaced && !isAslant && !isOfTalk && bareLetters(words).length > 1
  })
}
