// How a company's people write the words of a line that count, where these have a colour of their own.
import { titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { SlideHabits, StressedWords } from '../../../../../shared/slides/template-frames'
import { colorOf, highlightOf, textOf } from '../../drawing/text'
import type { PartContext } from '../../drawing/theme'
import type { TemplateLayout } from '../../layouts'
import { child, children, descendants, flag, rootOfSlide } from '../../nodes'
import { placeholderOf } from '../../placeholders'

/** In titles and in all other words. */
export function stressedParts(
  { slides }: TemplateParts,
  layoutOf: (part: string) => TemplateLayout,
): SlideHabits['stressed'] {
  const found = slides.map(slide => {
    const root = rootOfSlide(slide)
    const shapes = root ? descendants(root, 'sp') : []
    const { context } = layoutOf(slide.layout)
    const isTitle = (shape: Element) => titleTypes.includes(placeholderOf(shape)?.type ?? '')
    const others = shapes.filter(shape => !isTitle(shape))
    return [
      shapes.filter(isTitle).flatMap(title => partsOfTitle(title, context)),
      others.flatMap(shape => linesOf(shape, context).flatMap(line => besidePlain(line, isStressed))),
    ]
  })
  return { title: usualOf(found.map(([titles = []]) => titles)), text: usualOf(found.map(([, others = []]) => others)) }
}

type Part = Omit<StressedWords, 'color'> & Partial<Pick<StressedWords, 'color'>>

/** Those that stand beside plain words. */
const besidePlain = (parts: Part[], counts: (part: Part) => boolean): Part[] =>
  parts.some(part => !counts(part) && !part.color) ? parts.filter(counts) : []

/** All of a title is large and often bold: a colour is enough there, also for a whole line. */
function partsOfTitle(title: Element, context: PartContext): Part[] {
  const own = ownColorOf(title, context)
  const parts = linesOf(title, context).flat()
  return besidePlain(
    parts.map(part => (part.color === own ? { ...part, color: undefined } : part)),
    part => isStressed(part) || !!part.color,
  )
}

/** That of most letters, where each word says its colour itself. */
function ownColorOf(title: Element, context: PartContext): string | undefined {
  const letters = new Map<string | undefined, number>()
  for (const run of descendants(title, 'r')) {
    const color = colorOf(child(run, 'rPr'), context)
    letters.set(color, (letters.get(color) ?? 0) + textOf(run).length)
  }
  const [most] = [...letters].sort(([, one], [, other]) => other - one)
  return letters.has(undefined) ? undefined : most?.[0]
}

const linesOf = (shape: Element, context: PartContext): Part[][] =>
  children(child(shape, 'txBody'), 'p').map(line => runsOf(line, context))

const runsOf = (line: Element, context: PartContext): Part[] =>
  children(line, 'r').flatMap(run => {
    const look = child(run, 'rPr')
    const isRead = /\p{L}{3}/u.test(textOf(run)) && !child(look, 'hlinkClick')
    // On a marker's colour, they may be dark on a dark page.
    const color = highlightOf(look, context) ? undefined : colorOf(look, context)
    return isRead ? { color, bold: flag(look, 'b'), italic: flag(look, 'i') === true } : []
  })

const isStressed = ({ bold, italic }: Pick<Part, 'bold' | 'italic'>) => !!bold || italic

/** In the title of this slide, where it has such words. */
export const stressedInTitle = (title: Element, context: PartContext): StressedWords | undefined =>
  usualOf([partsOfTitle(title, context)])

/** On a ground of its own, a text may have another colour for them than the rest of the deck, as the plain ones there do. */
export function stressedIn(shape: Element, context: PartContext): StressedWords | undefined {
  const lines = linesOf(shape, context)
  const plain = lines.flat().filter(part => !isStressed(part))
  const [first, ...others] = lines.flatMap(parts => (parts.every(isStressed) ? [] : parts.filter(isStressed)))
  const isOne = others.every(({ color }) => color === first?.color)
  return first?.color && isOne && plain.every(({ color }) => color !== first.color)
    ? { ...first, color: first.color }
    : undefined
}

/** None where they have several colours, or where more slides have only bold ones. */
function usualOf(slides: Part[][]): StressedWords | undefined {
  const colored = slides.filter(parts => parts.some(({ color }) => color))
  const plain = slides.filter(parts => !colored.includes(parts) && parts.some(({ bold }) => bold))
  const [first, ...others] = colored.flat().filter(({ color }) => color)
  const isOne = others.every(({ color }) => color === first?.color)
  return first?.color && isOne && colored.length >= plain.length ? { ...first, color: first.color } : undefined
}
