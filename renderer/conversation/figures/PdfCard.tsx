/*
 * Shows a call on a PDF as a step, with a strip of found figures, a cut or a whole page below it.
 * The operation is settled first, since it chooses the icon, the words and the detail. Until a
 * result exists, the operation and page come from the call itself; the picture waits until the
 * call is done.
 */
import { memo, type ReactNode } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { PdfToolMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs } from '../../content/steps/tool-args'
import { CropIcon, PdfIcon } from '../../kit/icons'
import { ResultStep } from '../results/ResultStep'
import { FigurePreview, sizeText } from './FigurePreview'
import { PdfFigureStrip, pageLabel } from './PdfFigureStrip'

const operations = {
  figures: { Icon: CropIcon, words: { done: '从 PDF 截图', doing: '正在从 PDF 截图' } },
  cut: { Icon: CropIcon, words: { done: '从 PDF 截取', doing: '正在从 PDF 截取' } },
  page: { Icon: PdfIcon, words: { done: '查看 PDF', doing: '正在查看 PDF' } },
}

/** Figures cut out of a PDF, or one of its pages. */
export const PdfCard = memo(function PdfCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<PdfToolMeta>(part, 'pdf')
  const args = parseToolArgs(part.args)
  // Without a result, the tool's name and the arguments decide: { page: 4, box: [0, 0, 1, 1] } is
  // a cut, and the same without a box is a page.
  const op = meta?.op ?? (part.name === 'pdf_figures' ? 'figures' : 'box' in args ? 'cut' : 'page')
  const { Icon, words } = operations[op]
  const asked = typeof args.page === 'number' ? args.page : undefined
  const page = (meta && meta.op !== 'figures' && meta.page) || asked
  // Only a finished call passes its result on, so a running or failed one shows no id, count or
  // picture.
  const done = part.status === 'done' ? meta : undefined
  return (
    <ResultStep
      part={part}
      className="pdf"
      icon={<Icon />}
      words={words}
      id={done?.op === 'cut' ? done.id : undefined}
      detail={detailOf(op, done, meta?.file ?? '', page)}
    >
      {done && resultOf(done, page)}
    </ResultStep>
  )
})

function detailOf(op: PdfToolMeta['op'], done: PdfToolMeta | undefined, file: string, page: number | undefined) {
  if (op !== 'figures') return page ? pageLabel(page) : file
  // Without this, a search that still runs would already say that no figure was found.
  if (done?.op !== 'figures') return file
  const count = done.figures?.length ?? 0
  return count > 0 ? translate('{0} · {1} 张图', file, count) : translate('{0} · 没找到图', file)
}

function resultOf(meta: PdfToolMeta, page: number | undefined): ReactNode {
  if (meta.op === 'figures') return meta.figures?.length ? <PdfFigureStrip figs={meta.figures} /> : null
  if (!meta.src) return null
  const ending = meta.op === 'page' ? 'jpg' : 'png'
  // A cut keeps its own name if it has one. Otherwise file and page make it: page 4 of a.pdf is
  // saved as a.pdf-p4.jpg, and an unknown page leaves the number out.
  const name = (meta.op === 'cut' && meta.name) || `${meta.file || 'PDF'}-p${page ?? ''}.${ending}`
  const facts =
    meta.op === 'page'
      ? [translate('第 {0} 页 / 共 {1} 页', page ?? '?', meta.pages ?? '?')]
      : [translate('截图@@cut'), sizeText(meta)]
  return <FigurePreview src={meta.src} w={meta.w} h={meta.h} usualRatio={4 / 3} name={name} facts={facts} />
}
