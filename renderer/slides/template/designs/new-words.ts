/*
 * Rewrites the text body of a shape in place. It first looks up how the old paragraphs were set,
 * then builds a new paragraph for each given one from a copy of the fitting old settings and run
 * look, and only then swaps them. Sizes and distances come in points of the page and are turned
 * into the units of the file with `k`. At the end the body's own settings are adapted to the new
 * words.
 */
import type { TextElement, TextRun } from '../../../../shared/slides/elements'
import { runsLeftwards, runsText } from '../../../../shared/slides/paragraphs'
import { textOf } from '../drawing/text'
import { child, children, flag, type Node } from '../nodes'
import { oldPeople } from './old-people'
import { drawing, paintLetters } from './painted-letters'
import {
  eachLineIn,
  headsIn,
  isInStar,
  speakerUnder,
  spokenIn,
  spokenRun,
  subPointIn,
  underFigure,
} from './slide-words'

/** Puts new words in place of all that a shape says, in the look of the first of them. `k`: points of the page an EMU. */
export function withWords(shape: Element, text: TextElement, k: number): void {
  const body = child(shape, 'txBody')
  if (!body) return
  const first = spokenIn(shape)
  const headed = headsIn(shape)
  const others = headed ? undefined : underFigure(shape)
  const speaker = others && speakerUnder(shape)
  const subPoint = subPointIn(shape)
  const { scale = 1, down, isResized, own: { color } = {} } = text.inherits ?? {}
  const make = (name: string) => shape.ownerDocument.createElementNS(drawing, `a:${name}`)
  const start = spokenRun(first.paragraph)
  const lookOf = ({ text: said, bold, italic, ...run }: TextRun, usual: Node, size: number | undefined) => {
    // A run that says just what the old opening run said keeps that run's look. Others take the
    // look of the paragraph chosen for them.
    const old = start && textOf(start).trim() === said ? start : usual
    const look = (child(old, 'rPr')?.cloneNode(true) ?? make('rPr')) as Element
    for (const link of children(look, 'hlinkClick', 'hlinkMouseOver', 'extLst')) link.remove()
    // Old words may have been faint on purpose. New ones are to be read, as their picture shows them.
    for (const alpha of children(children(child(look, 'solidFill'))[0], 'alpha')) alpha.remove()
    const ink = (run.isStressed && run.color) || color
    if (ink) paintLetters(look, 'srgbClr', ink.slice(1))
    // Weight is written only where it differs from that of the whole text or from the copied look.
    // Otherwise the attribute stays as it was copied.
    const isOwn = bold !== undefined && (bold !== !!text.bold || bold !== !!flag(look, 'b'))
    if (isOwn) look.setAttribute('b', bold ? '1' : '0')
    if (italic) look.setAttribute('i', '1')
    // `sz` counts hundredths of a point, and a point has 12,700 EMU, hence 127. With `k` at
    // 1/12700, a size of 18 gives 1800.
    if (size) look.setAttribute('sz', String(Math.round(size / (127 * k))))
    if (text.caps) look.setAttribute('cap', text.caps === 'small' ? 'small' : 'all')
    return look
  }
  // A plain number is a distance in points, and a share is one of the line height: 0.9 becomes
  // 90000 in `spcPct`.
  const distance = (name: string, given: number | { share: number }) => {
    const [space, value] = [make(name), make(typeof given === 'number' ? 'spcPts' : 'spcPct')]
    const size = typeof given === 'number' ? given / (127 * k) : 100_000 * given.share
    value.setAttribute('val', String(Math.round(size)))
    space.append(value)
    return space
  }
  const said = text.paras.map(({ runs }) => runsText(runs))
  const roles = headed?.rolesOf(said) ?? []
  const people = oldPeople(shape)
  const alike = people?.likeOld(said)
  const each = eachLineIn(shape)
  // Matching line by line is tried only where no paragraph has a level, as those with one take the
  // look of the sub-point.
  const inOrder = text.paras.every(({ level }) => !level) ? each?.likeOld(said) : undefined
  const paragraphs = text.paras.map(({ runs, inherited, isTurned, isUnmarked, before = 0, level }, i) => {
    // `isLast` says that the paragraph before was one of the others. So the first of these looks
    // like `others`, and the next like what stood below the speaker, if anything did.
    const [isOther, isLast] = [i, i - 1].map(at => !!others?.isOther(at, said))
    const under = (isLast && speaker?.below) || others
    const role = roles[i] ?? 'first'
    // The first match wins: people, then single lines, then the role under a heading, then the
    // words under a figure. The first spoken paragraph is left for the rest.
    const likeOld =
      people?.lines[alike?.[i] ?? -1] ||
      each?.lines[inOrder?.[i] ?? -1] ||
      (role !== 'first' && headed?.[role]) ||
      (isOther && under) ||
      first
    const { paragraph, run: old } = level ? subPoint : likeOld
    const written = make('p')
    const isLeftwards = runsLeftwards(runsText(runs))
    const settings = (child(paragraph, 'pPr')?.cloneNode(true) ?? make('pPr')) as Element
    if (isLeftwards || isTurned) {
      const { align = 'l' } = inherited ?? {}
      settings.setAttribute('rtl', isLeftwards ? '1' : '0')
      // Centred words stay centred in both directions. Others go to the right if they run
      // leftwards, and keep their inherited side if not.
      settings.setAttribute('algn', align === 'c' ? 'ctr' : isLeftwards ? 'r' : align)
    }
    const isSpeaker = !alike && isOther && !isLast && !!speaker?.free
    if (inherited?.pitch) {
      const { pitch } = inherited
      for (const old of children(settings, 'lnSpc')) old.remove()
      settings.prepend(distance('lnSpc', typeof pitch === 'number' ? { share: pitch } : pitch.points))
    }
    // The gap lies wholly before a paragraph. Old values of both kinds go first, so that none is
    // there twice. The schema wants `lnSpc`, `spcBef` and `spcAft` in this order at the start, so
    // the new ones go right after the pitch.
    if ((isResized && text.paras.length > 1) || isSpeaker) {
      for (const old of children(settings, 'spcBef', 'spcAft')) old.remove()
      const spaces = [distance('spcBef', before), distance('spcAft', 0)]
      const pitch = child(settings, 'lnSpc')
      if (pitch) pitch.after(...spaces)
      else settings.prepend(...spaces)
    }
    if (isUnmarked) withoutMark(settings, make('buNone'))
    written.append(settings)
    // Beside stressed words, plain ones say that they are, whatever the old ones were.
    const isMixed = runs.some(({ bold }) => bold !== runs[0]?.bold)
    for (const run of runs) {
      // A run without a weight beside a bold one gets that of the whole text. If its copied look
      // was bold, it would otherwise stay so, and the stress would be lost.
      const one = isMixed ? { ...run, bold: run.bold ?? !!text.bold } : run
      for (const [i, line] of one.text.split('\n').entries()) {
        if (i > 0) written.append(make('br'))
        const [piece, words] = [make('r'), make('t')]
        words.textContent = line
        // The inherited size is written only if the text was scaled. Without a size, the one in
        // the copied look holds.
        piece.append(lookOf(one, old, one.size ?? (scale === 1 ? undefined : inherited?.size)), words)
        written.append(piece)
      }
    }
    return written
  })
  for (const old of children(body, 'p')) old.remove()
  body.append(...paragraphs)
  const settings = child(body, 'bodyPr')
  if (isInStar(shape)) settings?.setAttribute('wrap', 'none')
  // An inset from the top places the words only if they hang from there, so the anchor is set as
  // well.
  if (down !== undefined) {
    settings?.setAttribute('anchor', 't')
    settings?.setAttribute('tIns', String(Math.round(down / k)))
  }
  // The old words may have been made smaller: new ones have their sizes themselves.
  for (const fit of children(settings, 'normAutofit'))
    for (const name of ['fontScale', 'lnSpcReduction']) fit.removeAttribute(name)
}

function withoutMark(settings: Element, none: Element): void {
  for (const name of ['marL', 'indent']) settings.setAttribute(name, '0')
  for (const old of children(settings)) if (/^bu[A-Z]/.test(old.localName)) old.remove()
  // The schema has the mark before tabs, default run settings and extensions, so it goes in front
  // of the first of these that is there.
  const next = children(settings, 'tabLst', 'defRPr', 'extLst')[0]
  if (next) next.before(none)
  else settings.append(none)
}
