/*
 * Has a PDF searched for captioned figures and tables, stores each cut as a picture of the
 * conversation, and reports what was cut and what wasn't. One search supplies everything:
 * `findPdfFigures` pairs its cuts with the cards they get once stored, and from these pairs come
 * both the answer and the contact sheets, so that ids and labels agree in the two. The remarks on
 * gaps rest on the search result alone.
 */
import { type ContentPart, textPart } from '../../../shared/models/provider-messages'
import type { PageBox, PdfCaption, PdfFigure, PdfSearch } from '../../../shared/slides/jobs'
import type { ToolResult } from '../../../shared/tools/tool'
import type { PdfFigureCard, PdfToolMeta } from '../../../shared/tools/tool-cards'
import { picturePart } from '../../chat'
import { type Fields, numberOf } from '../deck/fields'
import { inGroups, skipped } from '../look-parts'
import type { SlidesContext } from '../tool-context'
import { keepCut, type OpenPdf } from './open-pdf'

/** Captions or pages in one sentence. */
const mostNamed = 20

/**
 * A found figure after it was stored: `card` has its new id, `onPage` is the picture for the
 * contact sheet.
 */
interface KeptFigure extends Pick<PdfFigure, 'onPage' | 'isDoubtful'> {
  card: PdfFigureCard
}

/** Cuts out every figure and table that has a caption. */
export async function findPdfFigures(pdf: OpenPdf, args: Fields, context: SlidesContext): Promise<ToolResult> {
  // Anything but a list, or a list with no usable number, leaves this empty, which counts as
  // asking for the whole document. [0, 'x', 9] becomes [9].
  const asked = Array.isArray(args.pages)
    ? args.pages.map(page => Math.round(numberOf(page))).filter(page => page >= 1)
    : []
  const search = await context.window.queueSlidesJob('pdf:find', { ...pdf.file, pages: asked }, context.signal)
  const { pages } = search
  const kept: KeptFigure[] = []
  // One after the other, not at once: an entry is added only after its file is stored, so in
  // parallel the ids would follow whichever file was written first.
  for (const figure of search.figures) kept.push({ ...figure, card: await keepFigure(figure, pdf, context) })
  const cards = kept.map(({ card }) => card)
  const meta: PdfToolMeta = { kind: 'pdf', op: 'figures', file: pdf.name, pages, figures: cards }
  return {
    ok: true,
    text: [answerOf(kept, pdf, pages), ...gapsOf(search, pdf, asked.length === 0)].join('\n'),
    meta,
    look: context.look ? await sheetsOf(kept, pdf, context) : undefined,
  }
}

async function keepFigure(figure: PdfFigure, pdf: OpenPdf, context: SlidesContext): Promise<PdfFigureCard> {
  const { page, label, caption, kind } = figure
  // The file name takes the label without spaces, as in Table1; the title in the media list keeps
  // them and adds the page.
  const picture = await keepCut(figure, pdf, label.replace(/\s/g, ''), `${label} · p.${page}`, context)
  // Rounded to three decimals, 0.12345 to 0.123. `map` gives a plain list of numbers, hence the
  // cast back to a box.
  const box = figure.box.map(side => Math.round(side * 1000) / 1000) as PageBox
  return { ...picture, page, label, box, caption, ...(kind === 'table' && { table: true }) }
}

function answerOf(kept: KeptFigure[], { id, name }: OpenPdf, pages: number): string {
  // The first id also serves as the example in the closing advice. Without one there is only a
  // short line, and `gapsOf` adds what to do next.
  const first = kept[0]?.card.id
  if (!first) return `No figures found in ${id} (${pages} pages) from their captions.`
  return [
    `Done: ${kept.length} cut out of ${id} "${name}" (${pages} pages), as pictures of the conversation:`,
    ...kept.map(
      ({ card: { id, label, table, page, w, h, caption = '' }, isDoubtful }) =>
        `- ${id} · ${label}${table ? ' (table)' : ''} · page ${page} · ${w}×${h} · "${caption.slice(0, 160)}"${isDoubtful ? ' · DOUBTFUL: it may not be whole, or not alone' : ''}`,
    ),
    `Put them on slides by id (figure: image: "${first}"; canvas: {type: "image", image: "${first}", …}). One cut badly, or a panel of one: pdf_page on its page, then box.`,
  ].join('\n')
}

/** What was not cut out, and what to do about it. */
function gapsOf({ figures, missed, left, scans, pages }: PdfSearch, { id }: OpenPdf, isWhole: boolean): string[] {
  const list = pages > 20 ? ' A list of figures, if it has one, names their pages.' : ''
  const byHand = `Look at its pages with pdf_page and cut out what you need (box).${list}`
  // Names at most `mostNamed` captions and counts the rest: 23 of them give twenty names and "and
  // 3 more".
  const listOf = (captions: PdfCaption[]) => {
    const names = captions.slice(0, mostNamed).map(({ label, page }) => `${label} (page ${page})`)
    return [...names, ...(captions.length > mostNamed ? [`and ${captions.length - mostNamed} more`] : [])].join(', ')
  }
  // Captions that were missed or left for later count as known, or they would be reported a second
  // time as missing. If only some pages were asked for, gaps in the numbers mean nothing.
  const unseen = isWhole ? missingNumbers([...figures, ...missed, ...left].map(({ label }) => label)) : []
  // If each page is a scan, this one remark replaces the others.
  if (scans.length === pages)
    return [`${id} is a scan: its pages are pictures, or all letters are drawn, so it can't be searched. ${byHand}`]
  const gaps = [
    missed.length > 0 &&
      `NOT found, though there is a caption: ${listOf(missed)}. Look at the page with pdf_page and cut it out by hand (box).`,
    unseen.length > 0 && `Going by the numbers there should also be ${unseen.join(', ')}: look for it if you need it.`,
    left.length > 0 &&
      `NOT cut out yet, as there are so many: ${listOf(left)}. Call pdf_figures again with their pages.`,
    scans.length > 0 &&
      `Scans, which can't be searched: page ${scans.slice(0, mostNamed).join(', ')}${scans.length > mostNamed ? ' …' : ''}. Look at them with pdf_page.`,
  ].filter(gap => gap !== false)
  // An empty list is fine when figures were found, and adds no line. The last remark is for a
  // search that found nothing and has no other reason to give.
  return figures.length + gaps.length > 0
    ? gaps
    : [`Its captions may be set in a way not recognised, or its letters in one that only eyes can read. ${byHand}`]
}

/** "Table 2" where there are a Table 1 and 3. Of a document that is a part of another, only few numbers are there. */
function missingNumbers(labels: string[]): string[] {
  const known = new Map<string, Set<number>>()
  for (const label of labels) {
    // "Table 2" splits into Table and 2. "Figure 2.3" would leave "Figure 2." as its kind and
    // "Figure 1234" would leave "Figure 1", so kinds that end in a dot, dash or digit are passed
    // over.
    const [, kind = '', number] = /^(.+?) ?(\d{1,3})$/.exec(label) ?? []
    if (number && !/[.\d-]$/.test(kind)) known.set(kind, (known.get(kind) ?? new Set()).add(Number(number)))
  }
  return [...known].flatMap(([kind, numbers]) => {
    const all = Array.from({ length: Math.max(...numbers) }, (_, i) => i + 1)
    const missing = all.filter(number => !numbers.has(number))
    // Of 1 and 3, one number is missing and half of two is one, so 2 is named. Of 7 and 8 alone,
    // six are missing, far more than one, so nothing is said.
    return missing.length <= numbers.size / 2 ? missing.map(number => `${kind} ${number}`) : []
  })
}

async function sheetsOf(
  kept: KeptFigure[],
  pdf: OpenPdf,
  { window }: SlidesContext,
): Promise<ContentPart[] | undefined> {
  async function sheetOf(group: KeptFigure[]): Promise<ContentPart[]> {
    const images = group.map(({ onPage }) => onPage)
    const labels = group.map(
      ({ card, isDoubtful }) => `${card.id} · ${card.label} · p.${card.page}${isDoubtful ? ' · doubtful' : ''}`,
    )
    return [picturePart('image/jpeg', await window.queueSlidesJob('sheet', { images, labels, columns: 3 }))]
  }
  // Each sheet has up to nine figures and its own `catch`, so that one that fails doesn't take the
  // others or the finished cuts with it.
  const sheets = await Promise.all(inGroups(kept, 9).map(group => sheetOf(group).catch(skipped('contact sheet'))))
  if (sheets.flat().length === 0) return undefined
  return [
    textPart(
      `[Tavrin: ${pdf.id}'s figures, framed — where a frame misses part of one (not its caption) or holds more: pdf_page, then box]`,
    ),
    ...sheets.flat(),
  ]
}
