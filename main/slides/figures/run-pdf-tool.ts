/*
 * Runs a call of the PDF tools: it picks one of three operations from the tool's name and box,
 * opens the PDF, shows the progress and hands over to that operation, all inside guarded.
 */
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tool'
import { Refusal } from '../../../shared/tool-failure'
import { guarded, type SlidesCall, type SlidesContext } from '../tool-context'
import { openPdf } from './open-pdf'
import { findPdfFigures } from './pdf-figures'
import { cutPdfPart, pageNumberOf, showPdfPage } from './pdf-page'

const operations = { figures: findPdfFigures, page: showPdfPage, cut: cutPdfPart }

export function runPdfTool({ name, args, show }: SlidesCall, context: SlidesContext): Promise<ToolResult> {
  // This line runs outside guarded, so it must not throw when args is missing; the optional access
  // lets such a call pass as a page until the check below.
  const op = name === 'pdf_figures' ? 'figures' : args?.box ? 'cut' : 'page'
  const meta = { kind: 'pdf', op }
  return guarded({ meta, signal: context.signal, name, explain }, async () => {
    // Has to come before openPdf and pageNumberOf, which both work on args.
    if (!args) throw new Refusal(translate('参数格式有误'), 'the arguments were not valid JSON.')
    const pdf = await openPdf(args, context)
    show({ ...meta, file: pdf.name, ...(op !== 'figures' && { page: pageNumberOf(args, pdf) }) })
    return operations[op](pdf, args, context)
  })
}

function explain(message: string): string | undefined {
  if (/invalid pdf/i.test(message)) return translate('文件已损坏')
  return /password|encrypt/i.test(message) ? translate('这个 PDF 有密码保护') : undefined
}
