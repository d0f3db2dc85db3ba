import type { ContentPart } from '../../../shared/chat'
import { textPart } from '../../../shared/chat'
import type { PageBox, PdfFigure } from '../../../shared/slides/jobs'
import type { ToolResult } from '../../../shared/tool'
import type { PdfFigureCard, PdfToolMeta } from '../../../shared/tool-cards'
import { picturePart } from '../../chat'
import { type Fields, numberOf } from '../deck/fields'
import { inGroups, skipped } from '../look-parts'
import type { SlidesContext } from '../tool-context'
import { keepCut, type OpenPdf } from './open-pdf'

interface KeptFigure {
  card: PdfFigureCard
  png: Uint8Array
}

/** Cuts out every figure and table that has a caption. */
export async function findPdfFigures(pdf: OpenPdf, args: Fields, context: SlidesContext): Promise<ToolResult> {
  const asked = Array.isArray(args.pages)
    ? args.pages.map(page => Math.round(numberOf(page))).filter(page => page >= 1)
    : []
  const { pages, figures } = await context.window.queueSlidesJob(
    'pdf:find',
    { ...pdf.file, pages: asked },
    context.signal,
  )
  const kept: KeptFigure[] = []
  for (const figure of figures) kept.push({ card: await keepFigure(figure, pdf, context), png: figure.png })
  const cards = kept.map(({ card }) => card)
  const meta: PdfToolMeta = { kind: 'pdf', op: 'figures', file: pdf.name, pages, figures: cards }
  return {
    ok: true,
    text: answerOf(cards, pdf, pages),
    meta,
    look: context.look ? await sheetsOf(kept, pdf, context) : undefined,
  }
}

async function keepFigure(figure: PdfFigure, pdf: OpenPdf, context: SlidesContext): Promise<PdfFigureCard> {
  const { page, label, caption, kind } = figure
  const picture = await keepCut(figure, `${pdf.stem}-${label.replace(/\s/g, '')}.png`, `${label} · p.${page}`, context)
  const box = figure.box.map(side => Math.round(side * 1000) / 1000) as PageBox
  return { ...picture, page, label, box, caption, ...(kind === 'table' && { table: true }) }
}

function answerOf(cards: PdfFigureCard[], { id, name }: OpenPdf, pages: number): string {
  const first = cards[0]?.id
  if (!first) {
    return `No figures found in ${id} (${pages} pages) from their captions — it may be scanned, or its captions are set in a way not recognised. Look at its pages with pdf_page and cut out what you need (box).`
  }
  return [
    `Done: ${cards.length} cut out of ${id} "${name}" (${pages} pages), as pictures of the conversation:`,
    ...cards.map(
      ({ id, label, table, page, w, h, caption = '' }) =>
        `- ${id} · ${label}${table ? ' (table)' : ''} · page ${page} · ${w}×${h} · "${caption.slice(0, 160)}"`,
    ),
    `Put them on slides by id (figure: image: "${first}"; canvas: {type: "image", image: "${first}", …}). One cut badly, or a panel of one: pdf_page on its page, then box.`,
  ].join('\n')
}

async function sheetsOf(
  kept: KeptFigure[],
  pdf: OpenPdf,
  { window }: SlidesContext,
): Promise<ContentPart[] | undefined> {
  async function sheetOf(group: KeptFigure[]): Promise<ContentPart[]> {
    const labels = group.map(({ card }) => `${card.id} · ${card.label} · p.${card.page}`)
    return [
      picturePart(
        'image/jpeg',
        await window.queueSlidesJob('figsheet', { images: group.map(({ png }) => png), labels }),
      ),
    ]
  }
  const sheets = (
    await Promise.all(inGroups(kept, 9).map(group => sheetOf(group).catch(skipped('contact sheet'))))
  ).flat()
  if (sheets.length === 0) return undefined
  return [
    textPart(
      `[Tavrin: the figures cut out of ${pdf.id}, with their ids — check each is whole and nothing else is in it]`,
    ),
    ...sheets,
  ]
}
