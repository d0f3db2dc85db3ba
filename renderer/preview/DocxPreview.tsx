/*
 * Shows a Word document as a page of HTML: `useDocument` delivers the content, which is sanitized
 * before it is put into the page. Until there is a reading a spinner stands in.
 */
import { useMemo } from 'react'
import { translate } from '../../shared/texts/translate'
import { sanitizeHtml } from '../content/markdown/sanitize'
import { PanelNote } from '../content/panel/PanelNote'
import { WordIcon } from '../kit/icons'
import type { FileViewProps } from './file-view'
import { PreviewSpinner } from './PreviewSpinner'
import { useDocument } from './use-document'
import '../documents/word/page.css'

export function DocxPreview(file: FileViewProps) {
  const reading = useDocument('word', file)
  const html = reading?.content
  // Hooks have to run in the same order on each render, so this stands before the early returns.
  const clean = useMemo(() => html && sanitizeHtml(html), [html])
  if (!reading) return <PreviewSpinner />
  // Also reached when nothing is left after sanitizing; the reason from the reading goes before
  // the general text.
  if (!clean) return <PanelNote icon={WordIcon}>{reading.reason ?? translate('这个 Word 文档无法预览')}</PanelNote>
  return (
    <div className="pv-scroll">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned above */}
      <article className="doc-page docx-page" dangerouslySetInnerHTML={{ __html: clean }} />
    </div>
  )
}
