/*
 * Declares the two PDF tools for the model, lists the PDFs it may name in them, and runs the
 * calls. A call is first sorted into one of three operations, then the PDF is opened, the progress
 * shown, and the operation run, all inside guarded, so that failures on the way go through one
 * place. The ids in the list are what the file argument of both tools expects. Texts of known PDF
 * errors are turned into messages for the user by explain.
 */
import { oneLine } from '../../../shared/basics/values'
import type { PdfEntry } from '../../../shared/chat/chat'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { mostListed } from '../sent-files'
import { guarded, type SlidesCall, type SlidesContext } from '../tool-context'
import { openPdf } from './open-pdf'
import { findPdfFigures } from './pdf-figures'
import { cutPdfPart, pageNumberOf, showPdfPage } from './pdf-page'

const { text, number, integer, flag, list } = toolArgument

/**
 * One argument shared by both declarations, so the two tools name a PDF in the same way.
 */
const file = text('The PDF: its id (f1) or its name.')

export const pdfToolDefs = [
  functionTool(
    'pdf_figures',
    [
      'Cut a paper\'s figures and tables out of a PDF the user sent. They are found from their captions ("Fig. 3 |", "Figure 2.", "图 1"); each is drawn sharp, trimmed to what is drawn, and becomes a picture with an id (i…).',
      'Use them by id: on slides (image: id, or an image element of a canvas slide), or as references for pictures.',
      "You get each one's id, page and caption and, when you can see, a sheet of them with their ids.",
      "A talk about a paper should show the paper's own figures on the slides that talk about them.",
      'A figure that came out wrong, or a part of one (a panel "b"): look at its page with pdf_page and cut it by hand.',
      'Tables are better rebuilt as tables, with their numbers from the text.',
    ].join(' '),
    {
      file,
      pages: list(integer(), 'Only these pages (1-based); leave out for all.'),
    },
    ['file'],
  ),
  functionTool(
    'pdf_page',
    [
      'Look at a page of a PDF the user sent, drawn with a light grid every 10 % of its width and height, numbered; or, with box, cut a part out as a picture with an id (i…) for slides.',
      'box is [left, top, right, bottom] in percent of the page, read off the grid (e.g. [52, 18, 96, 47]).',
      "For a figure's panel, a figure pdf_figures missed or cut badly, an equation or a scheme as it looks in the paper.",
      'Look first, then cut.',
    ].join(' '),
    {
      file,
      page: integer('The page, 1-based.'),
      box: list(
        number(),
        '[left, top, right, bottom] in percent of the page: cut this part out (leave out to look at the page).',
      ),
      trim: flag('Cut away the white around what is in the box (default true).'),
      name: text('A short name for the part cut out (e.g. "Fig. 3b").'),
    },
    ['file', 'page'],
  ),
]

/** Earlier ones can be opened, too: somebody may send twenty papers at once. */
export function pdfListPrompt(pdfs: readonly PdfEntry[]): string {
  // Added only when the list below is cut short, since the model would otherwise not know that ids
  // from before the first listed one still work.
  const earlier = "f1 and so on: those sent earlier, in the order of the user's messages. Their names work, too"
  // The first entry is the heading and the join puts a dash before each later one. The slice keeps
  // the end of the list: with 12 files and a limit of 10, the first two are left out and the
  // remark about earlier ones takes their place. A page count that is missing or zero is left off
  // the line.
  return [
    'PDF files the user sent, by id. pdf_figures cuts out their figures and tables as pictures for slides; pdf_page shows a page and cuts any part of it out. Slides about a paper should use its own figures by their ids rather than redraw them:',
    ...(pdfs.length > mostListed ? [earlier] : []),
    ...pdfs
      .slice(-mostListed)
      .map(({ id, name, pages }) => `${id} "${oneLine(name)}"${pages ? ` (${pages} pages)` : ''}`),
  ].join('\n- ')
}

/**
 * The keys are the values that op can take in runPdfTool, and the three functions share one
 * signature, so a new operation needs an entry here and a case there.
 */
const operations = { figures: findPdfFigures, page: showPdfPage, cut: cutPdfPart }

export function runPdfTool({ name, args, show }: SlidesCall, context: SlidesContext): Promise<ToolResult> {
  // One tool name covers two operations, told apart by box: with [52, 18, 96, 47] it cuts, without
  // a box it shows the page. An empty list is truthy, so it counts as a cut, and boxOf then
  // refuses it for not having four sides.
  const op = name === 'pdf_figures' ? 'figures' : args.box ? 'cut' : 'page'
  const meta = { kind: 'pdf', op }
  return guarded({ meta, signal: context.signal, name, explain }, async () => {
    const pdf = await openPdf(args, context)
    // Comes after openPdf because the name is known only then, and before the slow work so that
    // there is something to see meanwhile. pageNumberOf throws on a bad page, so such a call stops
    // before anything is shown or drawn. For figures the spread of false adds no page.
    show({ ...meta, file: pdf.name, ...(op !== 'figures' && { page: pageNumberOf(args, pdf) }) })
    return operations[op](pdf, args, context)
  })
}

function explain(message: string): string | undefined {
  // Matched on the wording of the error, whatever its case, with a damaged file tested before a
  // locked one. Any other message gives undefined, which means there is no special explanation for
  // it.
  if (/invalid pdf/i.test(message)) return translate('文件已损坏')
  return /password|encrypt/i.test(message) ? translate('这个 PDF 有密码保护') : undefined
}
