import { el, escapeXml, wrap } from '../../../../shared/office/write-xml'
import type { OwnLook, TextElement, TextPara, TextRun } from '../../../../shared/slides/elements'
import { languageOf } from '../../../../shared/slides/language'
import { footTypes } from '../../../../shared/slides/own-layouts'
import { runsLeftwards, runsText } from '../../../../shared/slides/paragraphs'
import { identity, type ShapeContext } from './context'
import { position } from './geometry'
import { solidFill } from './paint'
import { alignments, anchors, kindOfBox, linesOf, pageNumberField } from './text'
import { centipoints, emu, percent, type Scaled } from './units'

/** Words in a layout's place that have nothing of their own: PowerPoint shows them as if they had been typed there. */
export function writeInPlace(
  text: TextElement,
  { outer, own, isResized }: NonNullable<TextElement['inherits']>,
  context: ShapeContext,
): string {
  const isAtFoot = footTypes.includes(text.fills?.type ?? '')
  return wrap(
    'p:sp',
    wrap('p:nvSpPr', el('p:cNvPr', identity(text.name ?? '', context)), kindOfBox(text.fills ?? {})),
    wrap('p:spPr', outer && position(outer, context), !!own?.fill && solidFill(own.fill)),
    wrap(
      'p:txBody',
      // Moved to where others stand, they also begin there as those do.
      el('a:bodyPr', outer && { anchor: anchors[text.valign ?? 'top'] }),
      '<a:lstStyle/>',
      ...text.paras.map(para =>
        writeParagraph(
          para,
          { isBold: !!text.bold, letter: text.letter, own, isResized, size: ownSize(para, text), isAtFoot },
          context,
        ),
      ),
    ),
  )
}

function writeParagraph(
  para: TextPara,
  {
    isBold,
    letter,
    own,
    isResized,
    size,
    isAtFoot,
  }: { isBold: boolean; letter?: number; own?: OwnLook; isResized?: boolean; size?: number; isAtFoot: boolean },
  context: ShapeContext,
): string {
  const words = runsText(para.runs)
  const isRtl = runsLeftwards(words)
  // A number among Arabic words.
  const isAtRight =
    para.inherited?.align === 'r' && !/\p{L}/u.test(words) && !para.runs.some(({ isPageNumber }) => isPageNumber)
  const settings = {
    ...(para.isUnmarked && { marL: 0, indent: 0 }),
    ...(para.isFurtherIn && furtherIn(para, context)),
    lvl: para.level || undefined,
    ...(isAtRight && { algn: 'r' }),
    ...(para.isTurned && { algn: alignments[para.inherited?.align ?? 'l'], rtl: 0 }),
    ...(isRtl && { algn: para.inherited?.align === 'c' ? 'ctr' : 'r', rtl: 1 }),
  }
  // Without settings of its own, LibreOffice shows a footer in no look, and a number only where the layout has one, too.
  const isPlain =
    !isAtFoot &&
    !para.isUnmarked &&
    !para.level &&
    !isRtl &&
    !isAtRight &&
    !para.isTurned &&
    !isResized &&
    !para.isFurtherIn
  const lookOf = (run: TextRun) => {
    // Points under a point have theirs from the place.
    const color = ((!para.level || run.isStressed) && run.color) || own?.color
    const face = (!para.level && run.face) || own?.face
    const letters = run.size === para.inherited?.size ? size : (run.size ?? size)
    return el(
      'a:rPr',
      {
        ...languageOf(run.text, words, context.languages),
        b: run.bold === false ? 0 : (own?.bold || (run.bold && !(isBold && !para.level))) && 1,
        // Arabic and Hebrew words aren't slanted or spaced, whatever the template does with others.
        i: run.italic ? 1 : isRtl && 0,
        u: run.underline && 'sng',
        sz: letters && centipoints(letters, context),
        spc: isRtl && !!letter && 0,
        dirty: 0,
      },
      color && solidFill(color),
      face?.latin && el('a:latin', { typeface: face.latin }),
      face?.ea && el('a:ea', { typeface: face.ea }),
      isRtl && face?.latin && el('a:cs', { typeface: face.latin }),
    )
  }
  return wrap(
    'a:p',
    !isPlain && el('a:pPr', settings, isResized && distances(para, context), para.isUnmarked && '<a:buNone/>'),
    ...para.runs.map(run => {
      const text = wrap('a:t', escapeXml(run.text))
      if (run.isPageNumber) return el('a:fld', { id: pageNumberField, type: 'slidenum' }, lookOf(run), text)
      return linesOf(run.text)
        .map(line => wrap('a:r', lookOf(run), wrap('a:t', escapeXml(line))))
        .join(wrap('a:br', lookOf(run)))
    }),
  )
}

/** None where the place gives it. Under the first line of a cover, some houses have smaller ones. */
function ownSize({ inherited, level }: TextPara, { inherits, size }: TextElement): number | undefined {
  if (!inherited) return undefined
  const isSized = inherited.isSized || inherits?.own?.isSized
  const isOfPlace = inherits?.scale === 1 && !isSized && (level || inherited.size === (inherits.size ?? size))
  return isOfPlace ? undefined : inherited.size
}

function furtherIn({ inherited }: TextPara, scale: Scaled) {
  const { indent = 0, mark } = inherited ?? {}
  return { marL: emu(indent, scale), indent: emu((mark?.at ?? indent) - indent, scale) }
}

function distances({ before = 0, inherited }: TextPara, scale: Scaled): string {
  const space = (points: number) => el('a:spcPts', { val: centipoints(points, scale) })
  const pitch = inherited?.pitch
  const line = typeof pitch === 'number' ? el('a:spcPct', { val: percent(pitch) }) : pitch && space(pitch.points)
  return (line ? wrap('a:lnSpc', line) : '') + wrap('a:spcBef', space(before)) + wrap('a:spcAft', space(0))
}
