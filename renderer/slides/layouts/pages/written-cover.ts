/*
 * Lays out a title slide from the text boxes of a template's cover. The facts of the slide are
 * first dealt out to the parts of those boxes, then measured and stacked, and a box whose words
 * collide or leave the page is set smaller, step by step. This whole path runs several times, with
 * the title's box widened or with subtitle and authors exchanged, and the best outcome is drawn.
 * Each run deals into fresh copies, so that no trial leaves words behind for the next.
 */
import { contrast } from '../../../../shared/slides/colors'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import { sansFont } from '../../../../shared/slides/fonts'
import type { CoverFact, CoverPart, CoverText } from '../../../../shared/slides/template-frames'
import { withFaces } from '../../deck/template-theme'
import type { LayoutContext, Placed } from '../context'
import { reserve } from '../pieces/fit'
import { bottomOf, boxOf, liesInside, middleDown, rightOf, sum, touches } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { tooLongForTemplate } from '../pieces/slide-title'
import { given, headingIn, type TextBlock, textAt } from '../pieces/text'

type Cover = SlideOf<'title'>

/**
 * The lines begin empty and are filled as facts are dealt out. A part that stays empty is not
 * drawn, though its old height still counts when it stood above the title.
 */
interface SaidPart extends CoverPart {
  lines: string[]
}

interface SaidText extends Omit<CoverText, 'parts'> {
  parts: SaidPart[]
}

interface PlacedBlock {
  block: TextBlock
  part: SaidPart
  x: number
  y: number
}

/** A cover that is built as the company's people wrote theirs: each line in the place and the look of such a one. */
export function writtenCover(slide: Cover, texts: CoverText[], context: LayoutContext): Placed {
  const { theme, warn } = context
  // Only the box with the title grows. The title is first tried at the template's width, then up
  // to about a third wider, and both must keep it on one line in its full size. Failing that,
  // wrapped or smaller words will do, at the old width or with all the free room beside it.
  const widerBy = (share: number) =>
    texts.map(text => (text.parts.some(isTitle) ? withRoomBeside(text, texts, share * text.box.w, context) : text))
  const tryOn = (places: CoverText[]) => fitted(saidOn(slide, places), context)
  // For a word too many, a title goes a little beyond its place, rather than on to a second line.
  const places =
    [texts, widerBy(0.35)].find(tried => isTitleInLine(tryOn(tried))) ??
    [texts, widerBy(Infinity)].find(tried => tryOn(tried).fits) ??
    texts
  // The boxes are settled by now, so the turned slide and the title alone are judged in the same
  // places as the slide itself.
  const fittedAs = (said: Cover) => fitted(saidOn(said, places), context)
  const usual = fittedAs(slide)
  const { title, subtitle, authors } = slide
  // Where the one has no room, there may be some for the other.
  const turned =
    !usual.fits && subtitle && authors ? fittedAs({ ...slide, subtitle: authors, authors: subtitle }) : usual
  // The exchange is taken only if it ends higher up. Where the usual way fits, both are the same
  // object and the comparison is false.
  const { blocks, fits } = footOf(turned.blocks) < footOf(usual.blocks) ? turned : usual
  // The title is tried alone to find out which warning is true: if it fits by itself, the rest is
  // what takes too much room.
  if (!fits) warn(fittedAs({ layout: 'title', title }).fits ? tooMuchBeside : tooLongForTemplate)
  const colorOf = ({ look }: SaidPart) =>
    look.color && contrast(look.color, theme.bg) >= 1.8 ? look.color : theme.text
  const els = blocks.map(({ block, part, x, y }, i) => {
    // Names go by place and not by fact: whatever directly follows the title is the subtitle, even
    // where the authors were put there.
    const name = isTitle(part) ? 'Title' : i > 0 && isTitle(blocks[i - 1]?.part) ? 'Subtitle' : 'Authors'
    return textAt(name, block, x, y, colorOf(part))
  })
  return { els: layers(els), bare: true }
}

/** In its own size. */
const isTitleInLine = ({ blocks, fits }: ReturnType<typeof fitted>) =>
  fits &&
  blocks.every(
    ({ part, block }) => !isTitle(part) || (block.h < 1.5 * block.line && block.size >= (part.look.size ?? 0)),
  )

/** Longer to the side where its lines end, by `most`, as far as the page has nothing else there. */
function withRoomBeside(text: CoverText, texts: CoverText[], most: number, { page, frame }: LayoutContext): CoverText {
  const { box, parts } = text
  const { align = 'l' } = parts.find(isTitle)?.look ?? {}
  // The shares of the growth that go to the left and to the right. A centred title grows by half
  // on both sides, so its middle stays where it was.
  const [before, after] = { l: [0, 1], c: [0.5, 0.5], r: [1, 0] }[align] as [number, number]
  const others = texts.flatMap(other => (other === text ? [] : other.box))
  // A strip may lie wholly within something drawn, such as a panel, but may not cross its edge.
  const drawn = (frame?.under ?? []).map(boxOf)
  const isFree = (strip: Box) =>
    liesInside(strip, page, 0) &&
    !others.some(one => touches(one, strip)) &&
    drawn.every(one => !touches(one, strip) || liesInside(strip, one, 1))
  const isFreeFor = (more: number) =>
    (before === 0 || isFree({ ...box, x: box.x - before * more - margin, w: before * more + margin })) &&
    (after === 0 || isFree({ ...box, x: rightOf(box), w: after * more + margin }))
  let more = 0
  // Growth goes in steps of 8 and may end just over the limit: a box 400 wide with a share of 0.35
  // may gain 140, and stops at 144.
  while (more < most && isFreeFor(more + 8)) more += 8
  return { ...text, box: { ...box, x: box.x - before * more, w: box.w + more } }
}

/** Between a title and what is beside it. */
const margin = 20

const footOf = (blocks: PlacedBlock[]) => Math.max(...blocks.map(({ y, block }) => y + block.h))

const tooMuchBeside = 'its place in the template has no room for all that stands beside the title — say less there'

const isTitle = (part: CoverPart | undefined) => !!part?.tells.includes('title')

/** What the new cover tells, in the parts that told such things, and what none told in one of its own under the title. */
function saidOn({ title, subtitle, authors, affiliation, venue, date }: Cover, texts: CoverText[]): SaidText[] {
  const said = texts.map(text => ({ ...text, parts: text.parts.map((part): SaidPart => ({ ...part, lines: [] })) }))
  // These are the same objects as in the copied texts, so lines pushed here show up there. A part
  // added under the title later is not in this list, and further facts reach it only as the last
  // one used.
  const parts = said.flatMap(text => text.parts)
  const when = given(venue, date)
  const facts: [CoverFact, string[]][] = [
    ['title', [title]],
    ['more', given(subtitle)],
    ['speaker', given(authors)],
    ['house', given(affiliation)],
    ['occasion', when],
  ]
  const told = new Set<SaidPart>()
  const forSpeaker = authors ? undefined : speakerUnderTitle(said)
  let last: SaidPart | undefined
  for (const [fact, lines] of facts) {
    if (lines.length === 0) continue
    // A part that tells a single fact is used up once it has lines, while one that tells several
    // can be filled again.
    const isFor = (one: SaidPart) => one.tells.includes(fact) && (!told.has(one) || one.tells.length > 1)
    const free = fact === 'more' ? forSpeaker : undefined
    const own = free ?? (last && isFor(last) ? last : parts.find(isFor))
    const other = parts.find(one => one.tells[0] === 'more' && !told.has(one))
    // A subtitle needs a part of at least three facts here, the others one of two: a part for
    // title and speaker takes in a venue, but no subtitle.
    const mixed = parts.find(one => one.tells.length > (fact === 'more' ? 2 : 1))
    const part = own ?? other ?? mixed ?? last ?? withPartUnderTitle(said)
    if (!part) continue
    // Venue and date share a line, with a comma, where the old part had just one. If the part
    // already holds something, they are added as lines of their own.
    const isOneLine = part.count === 1 && !told.has(part)
    part.lines.push(...(isOneLine ? [lines.join(', ')] : lines).flatMap(line => line.split('\n')))
    told.add(part)
    // Forgotten after the title, so that what follows does not run on in the title's own part.
    last = fact === 'title' ? undefined : part
  }
  return said
}

/** Where nobody is named, that place would be a gap over what stands further down. */
function speakerUnderTitle(texts: SaidText[]): SaidPart | undefined {
  const own = texts.find(({ parts }) => parts.some(isTitle))
  const next = own?.parts[own.parts.findIndex(isTitle) + 1]
  const areBelow = texts.every(({ box }) => box === own?.box || box.y > middleDown(own?.box ?? box))
  return areBelow && next?.tells.includes('speaker') ? next : undefined
}

function withPartUnderTitle(texts: SaidText[]): SaidPart | undefined {
  const text = texts.find(({ parts }) => parts.some(isTitle))
  const heading = text?.parts.find(isTitle)
  if (!text || !heading) return undefined
  // Under a title of 40 this gives words of 24 with 9.6 above them. Without facts of its own, the
  // new part is not taken for a second title.
  const size = 0.6 * (heading.look.size ?? 30)
  const part = { ...heading, tells: [], look: { ...heading.look, size }, above: 0.4 * size, lines: [] }
  text.parts.splice(text.parts.indexOf(heading) + 1, 0, part)
  return part
}

/** Texts that meet others or go beyond the page are set smaller. */
function fitted(texts: SaidText[], context: LayoutContext): { blocks: PlacedBlock[]; fits: boolean } {
  // Each text shrinks on its own. Where two meet, both count as tight and both give way, while a
  // text that stands clear keeps its size.
  const shares = new Map(texts.map(text => [text, 1]))
  // What lies below the lowest words may be drawn on.
  const end = Math.min(context.page.h, Math.max(...texts.map(({ box }) => bottomOf(box))) + 8)
  for (;;) {
    const placed = texts.map(text => ({ text, blocks: placedIn(text, shares.get(text) ?? 1, context) }))
    const blocks = placed.flatMap(one => one.blocks)
    const tight = placed.filter(one =>
      one.blocks.some(
        block => !isIn(block, end) || blocks.some(other => !one.blocks.includes(other) && isOver(block, other)),
      ),
    )
    const smaller = tight.filter(({ text }) => (shares.get(text) ?? 1) > leastShare)
    if (smaller.length === 0) return { blocks, fits: tight.length === 0 }
    for (const { text } of smaller) shares.set(text, (shares.get(text) ?? 1) - 0.05)
  }
}

/**
 * With steps of 0.05 from 1, a text at 0.75 may still shrink once, so the smallest share is about
 * 0.7. This also ends the loop.
 */
const leastShare = 0.71

function placedIn({ box, parts }: SaidText, share: number, { m, theme }: LayoutContext): PlacedBlock[] {
  const lineOf = ({ look: { size = 18 } }: CoverPart) => 1.2 * share * size
  const said = parts.filter(({ lines }) => lines.length > 0)
  const blocks = said.map((part, i) => {
    const { look, between } = part
    const { size = 18, bold = false, caps, face } = look
    const paras = part.lines.map((line, i) => ({
      ...headingIn({ ...box, ...look }, line, theme.accent),
      before: i > 0 ? share * between : 0,
    }))
    const style = { size: share * size, line: lineOf(part), font: 'body' as const, bold, caps }
    // Measured a little narrower than the box but drawn at its full width, which leaves some room
    // if the letters turn out wider.
    const block = m.text(paras, reserve * box.w, { ...style, face: face && withFaces(sansFont, face) })
    return { block: { ...block, w: box.w }, part, gap: i > 0 ? share * part.above : 0 }
  })
  const heightOf = (some: typeof blocks) => sum(some.map(({ block, gap }) => block.h + gap))
  // The title stays as high as the old one had it, also with less above it.
  const title = parts.findIndex(isTitle)
  const before = parts.slice(0, Math.max(0, title))
  // The height that the old parts before the title took, at the present share. If they had two
  // lines of 24 and the new one has one, the block starts 24 lower, as far as the box has that to
  // spare.
  const above = sum(before.map(part => part.above + part.count * (lineOf(part) + part.between)))
  const less = above - heightOf(blocks.filter(({ part }) => before.includes(part)))
  const spare = box.h - heightOf(blocks)
  // Words taller than their box have negative room to spare: 20 too many start 10 above a middle
  // box and 20 above a bottom one, but never above a top one.
  const down = { top: title > 0 ? Math.max(0, Math.min(less, spare)) : 0, middle: spare / 2, bottom: spare }
  let y = box.y + down[box.anchor ?? 'top']
  return blocks.map(({ block, part, gap }) => {
    const at = { block, part, x: box.x, y: y + gap }
    y = at.y + block.h
    return at
  })
}

/**
 * Blocks may overlap by up to 4 in height, but not at all sideways once they do so by more.
 */
const isOver = (one: PlacedBlock, other: PlacedBlock) =>
  one.y < other.y + other.block.h - 4 &&
  other.y < one.y + one.block.h - 4 &&
  one.x < other.x + other.block.w &&
  other.x < one.x + one.block.w

const isIn = ({ y, block }: PlacedBlock, end: number) => y >= 0 && y + block.h <= end + 2
