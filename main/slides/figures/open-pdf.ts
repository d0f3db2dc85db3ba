import { readFile } from 'node:fs/promises'
import type { PdfEntry } from '../../../shared/chat/chat'
import type { PdfCut, PdfFile } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { storeFile } from '../../shell'
import { type Fields, textOf } from '../deck/fields'
import { findSentFile, sentFilesText } from '../sent-files'
import { type SlidesContext, safeNamePart } from '../tool-context'

/** A PDF that a call has named, with its bytes. */
export interface OpenPdf extends PdfEntry {
  file: PdfFile
  /** How the names of its pictures begin. */
  stem: string
}

export async function openPdf(args: Fields, { pdfs, attachments }: SlidesContext): Promise<OpenPdf> {
  const asked = textOf(args, 400, 'file', 'pdf', 'id')
  const pdf = !asked && pdfs.length === 1 ? pdfs[0] : findSentFile(pdfs, asked)
  if (!pdf)
    throw new Refusal(translate('没有这个 PDF'), `"${asked}" is not a PDF the user sent (${sentFilesText(pdfs)}).`)
  const bytes = await readFile(attachments.attachmentPathOfRef(pdf.ref) ?? '').catch(() => null)
  if (!bytes)
    throw new Refusal(translate('PDF 文件不见了'), `the file of ${pdf.id} is gone — ask the user to send it again.`)
  return { ...pdf, file: { key: pdf.ref, bytes }, stem: safeNamePart(pdf.name.replace(/\.pdf$/i, '')) || 'PDF' }
}

/** Makes a cut a picture of the conversation. `name` is its file's, `title` what the media list calls it. */
export async function keepCut(
  { png, w, h, scale }: PdfCut,
  pdf: OpenPdf,
  name: string,
  title: string,
  context: SlidesContext,
) {
  const file = `${pdf.stem}-${name}.png`
  const src = await storeFile(context, file, png)
  const pt = Math.round(w / scale)
  const { id } = context.index.add({ kind: 'image', ref: src, name: title, w, h, from: 'pdf', of: pdf.name, pt })
  return { id, src, name: file, w, h, pt }
}
