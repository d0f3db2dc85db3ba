/*
 * Draws one page of an opened PDF under a grid, or cuts a box out of a page as a picture of its
 * own. Both ways check their arguments first, so bad input ends in a Refusal before a job is
 * queued on the window. The job answers with a PNG; the page is then stored as a JPEG, while a cut
 * is kept through keepCut. The tool result tells in text and meta what came of it, and its look
 * carries the picture when the context lets the model see.
 */
import { clamp, listOf } from '../../../shared/basics/values'
import { type ContentPart, textPart } from '../../../shared/models/provider-messages'
import type { PageBox } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { PdfToolMeta } from '../../../shared/tools/tool-cards'
import { Refusal } from '../../../shared/tools/tool-failure'
import { picturePart } from '../../chat'
import { storeFile } from '../../shell'
import { type Fields, numberOf, textField } from '../deck/fields'
import { type SlidesContext, safeNamePart } from '../tool-context'
import { pictureForModel } from '../window/pictures'
import { keepCut, type OpenPdf } from './open-pdf'

const quality = 84

/**
 * Rounds before it checks: 2.4 means page 2 and 0.5 means page 1, while 0.4 and NaN both fail the
 * comparison and are refused. There is no upper bound here; the page count is only named in the
 * message, when it is known.
 */
export function pageNumberOf(args: Fields, { id, pages }: OpenPdf): number {
  const page = Math.round(numberOf(args.page))
  if (page >= 1) return page
  throw new Refusal(translate('页码不对'), `give page (1-based)${pages ? `; ${id} has ${pages} pages` : ''}.`)
}

/** A page under a grid, for the model to choose a box on. */
export async function showPdfPage(pdf: OpenPdf, args: Fields, context: SlidesContext): Promise<ToolResult> {
  const { window, signal } = context
  const page = pageNumberOf(args, pdf)
  const { png, w, h, pages } = await window.queueSlidesJob('pdf:page', { ...pdf.file, page }, signal)
  // The stored file is a JPEG made from the PNG, and meta.src points to it. The look at the end
  // starts from the PNG again, so JPEG loss isn't taken twice.
  const jpeg = await (await window.pictures.decode(png)).jpeg(quality)
  const src = await storeFile(context, `${pdf.stem}-p${page}.jpg`, jpeg)
  const meta: PdfToolMeta = { kind: 'pdf', op: 'page', file: pdf.name, page, pages, src, w, h }
  const which = `Page ${page} of ${pages} of ${pdf.id}`
  // Choosing a box takes sight of the grid, so a model without pictures is sent to pdf_figures,
  // which works from captions.
  const text = context.look
    ? `${which} is shown to you, with a grid every 10 %. To cut a part out: pdf_page {file: "${pdf.id}", page: ${page}, box: [left, top, right, bottom]} in percent.`
    : `${which} was drawn, but you can't see pictures here — use pdf_figures to cut its figures out by their captions.`
  const note = `page ${page} of ${pdf.id}, with a grid every 10 % — cut a part out with pdf_page box [left, top, right, bottom] in percent`
  return { ok: true, text, meta, look: await lookAt(png, 1600, note, context) }
}

export async function cutPdfPart(pdf: OpenPdf, args: Fields, context: SlidesContext): Promise<ToolResult> {
  const page = pageNumberOf(args, pdf)
  // boxOf throws on a bad box while the job is still being put together, so nothing is queued for
  // it. Trimming stays on unless trim is exactly false.
  const job = { ...pdf.file, page, box: boxOf(args.box), trim: args.trim !== false }
  const cut = await context.window.queueSlidesJob('pdf:part', job, context.signal)
  const name = textField(args.name, 40) || `p.${page}`
  const picture = await keepCut(cut, pdf, safeNamePart(name), `${name} · p.${page}`, context)
  const { id, w, h } = picture
  return {
    ok: true,
    text: `Done: ${id} — "${name}" cut from page ${page} of ${pdf.id} (${w}×${h}), a picture of the conversation for slides (image: "${id}").`,
    meta: { kind: 'pdf', op: 'cut', file: pdf.name, page, pages: cut.pages, ...picture } satisfies PdfToolMeta,
    look: await lookAt(cut.png, 1200, `${id}, cut from page ${page} — check it holds what you wanted, whole`, context),
  }
}

/** Asked for in percent; fractions are understood too. */
function boxOf(written: unknown): PageBox {
  const sides = listOf(written).map(numberOf)
  if (sides.length !== 4 || sides.some(Number.isNaN)) {
    throw new Refusal(
      translate('裁切框不对'),
      'box is [left, top, right, bottom] in percent of the page (four numbers).',
    )
  }
  // The unit is judged from all four sides together: [52, 18, 96, 47] has a side above 1, so it is
  // divided by 100 to 0.52, 0.18, 0.96, 0.47, while [0.5, 0.1, 1, 0.4] stays as it is. No usable
  // percent box is misread, since one with no side above 1 would be under the 2 % minimum anyway.
  const whole = sides.every(side => side <= 1.0001) ? 1 : 100
  const box = sides.map(side => clamp(side / whole, 0, 1)) as PageBox
  const [left, top, right, bottom] = box
  // The smaller of width and height decides. Swapped sides give a negative difference, so they are
  // refused here as well, as is a box that clamping has squeezed flat at the edge of the page.
  if (Math.min(right - left, bottom - top) > 0.02 - 1e-9) return box // 0.12 - 0.1 is a little less than 0.02
  throw new Refusal(translate('裁切框太小'), 'box is too small (left < right and top < bottom, at least 2 % each way).')
}

async function lookAt(
  png: Uint8Array,
  longest: number,
  note: string,
  { look, window }: SlidesContext,
): Promise<ContentPart[] | undefined> {
  if (!look) return undefined
  return [
    textPart(`[Tavrin: ${note}]`),
    picturePart('image/jpeg', await pictureForModel(window, png, 'image/png', longest, quality)),
  ]
}
