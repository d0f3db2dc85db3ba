/*
 * Chooses how the inside of a file is shown. Stored media go to the page by address; other files
 * are read as bytes first, and their name and content together pick a view, with plain text as the
 * fallback and a button to open the file outside as the last resort. If a medium turns out not to
 * play, the state changes and the same file takes the path of the other files.
 */
import { type ComponentType, useState } from 'react'
import { fileExt } from '../../shared/basics/file-types'
import { lookUp } from '../../shared/basics/look-up'
import { fileFacts, fileKind, isRtf, type KindHolding, mayBePage } from '../../shared/formats/file-kinds'
import { looksBinary } from '../../shared/formats/older-encoding'
import { mediaKindOf } from '../../shared/models/model-kinds'
import { translate } from '../../shared/texts/translate'
import { isPlayableInPage } from '../content/media/addresses'
import { openFile } from '../content/media/open-file'
import { PanelNote } from '../content/panel/PanelNote'
import { useLoaded } from '../content/use-loaded'
import { Button } from '../kit/Button'
import { FileIcon, OpenOutsideIcon } from '../kit/icons'
import { cleanIpcError, ipcClient, type PreviewTarget } from '../state'
import { CodeView } from './CodeView'
import { DocxPreview } from './DocxPreview'
import type { FileViewProps } from './file-view'
import { MediaPreview } from './MediaPreview'
import { PdfViewer } from './PdfViewer'
import { PreviewSpinner } from './PreviewSpinner'
import { SheetPreview } from './SheetPreview'
import { SlidesPreview } from './SlidesPreview'
import { TextPreview } from './TextPreview'
import { previewFileUrl } from './target'
import './FilePreview.css'

/** Null: nothing here shows them, unless they are texts after all. */
const views: Record<KindHolding<'words' | 'files'> | 'table', ComponentType<FileViewProps> | null> = {
  pdf: PdfViewer,
  docx: DocxPreview,
  doc: DocxPreview,
  rtf: DocxPreview,
  odt: null,
  xlsx: SheetPreview,
  xls: SheetPreview,
  table: SheetPreview,
  ods: null,
  pptx: SlidesPreview,
  ppt: SlidesPreview,
  odp: null,
  ofd: null,
  epub: null,
  mail: null,
  zip: null,
}

/** The inside of a file, in the form that suits its kind. */
export function FilePreview({ src, name }: { src: PreviewTarget; name: string }) {
  // Once set, `plays` is false: a stored medium is then read as bytes after all, and ends as text
  // or in `Unknown`.
  const [unplayable, setUnplayable] = useState(false)
  const address = previewFileUrl(src)
  const extension = fileExt(name)
  const medium = mediaKindOf(`.${extension}`)
  const plays = medium && !unplayable && (medium === 'image' || isPlayableInPage(`.${extension}`))
  // The page loads stored media by itself, piece by piece.
  const stored = plays && 'att' in src && address
  const read = useFileBytes(stored ? '' : address, src)

  // Stored media and lost attachments have to be handled before `read` is looked at: nothing is
  // read for them, so it stays null and the spinner would never go.
  if (stored) return <MediaPreview kind={medium} name={name} source={address} onError={() => setUnplayable(true)} />
  if (!address) return <LostAttachment src={src} />
  if (!read) return <PreviewSpinner />
  if ('error' in read) return <PanelNote icon={FileIcon}>{read.error}</PanelNote>
  if (plays) return <MediaPreview kind={medium} name={name} source={read.bytes} onError={() => setUnplayable(true)} />
  const likeText = isText(name, read.bytes)
  // RTF is text by its bytes, so it is ruled out here and can still get the view of its kind.
  const isPage = mayBePage(name) && likeText && !isRtf(read.bytes)
  // A page skips the table and is shown as text. A kind whose view is null, or that isn't listed,
  // is text if its bytes look like it, otherwise `View` is undefined.
  const View = (isPage ? undefined : lookUp(views, fileKind(name))) ?? (likeText ? TextPreview : undefined)
  return View ? (
    <View bytes={read.bytes} extension={extension} address={address} line={'path' in src ? src.line : undefined} />
  ) : (
    <Unknown name={name} address={address} isPicture={medium === 'image'} />
  )
}

/** Old messages kept only the text of their files. */
function LostAttachment({ src }: { src: PreviewTarget }) {
  // An empty text still counts as kept; just a missing one leads to the note.
  const text = 'att' in src ? src.att.text : undefined
  if (text === undefined) return <PanelNote icon={FileIcon}>{translate('这个附件没有保存原文件')}</PanelNote>
  return (
    <>
      <p className="pv-hint">{translate('这条消息来自旧版本，只保存了提取出的文字')}</p>
      <CodeView text={text} />
    </>
  )
}

function Unknown({ name, address, isPicture }: { name: string; address: string; isPicture: boolean }) {
  // The space at the end belongs to the kind, so `a.zip` gives "ZIP " and a name without a dot
  // leaves no gap in the sentence.
  const kind = name.includes('.') ? `${fileExt(name).toUpperCase()} ` : ''
  return (
    <PanelNote icon={FileIcon}>
      {isPicture ? translate('无法读取这张图片') : translate('{0}文件暂时无法在这里预览', kind)}
      <Button size="sm" onClick={() => openFile(address, name)}>
        <OpenOutsideIcon />
        {translate('用系统程序打开')}
      </Button>
    </PanelNote>
  )
}

const smallEnoughToTry = 2_000_000

function isText(name: string, bytes: Uint8Array): boolean {
  // A file that its name doesn't mark as text is tried up to the limit: an unknown kind with 1 MB
  // is checked for binary content, one with 3 MB is given up without a look.
  const likely = fileFacts(name)?.holds === 'text' || !name.includes('.') || bytes.length < smallEnoughToTry
  return likely && !looksBinary(bytes)
}

/** Null while the file is read. */
type ReadResult = { bytes: Uint8Array } | { error: string } | null

/** Reads a file, and again whenever `src` is another record. Without an address nothing is read. */
function useFileBytes(address: string, src: PreviewTarget): ReadResult {
  const load = async () => {
    const result = address ? await readBytes(address) : null
    // When the same bytes come again, the old record is returned, so the views get the same array
    // and effects that depend on it, like opening a PDF, don't start over.
    return read?.address === address && isSame(read.result, result) ? read : { address, result }
  }
  const read: { address: string; result: ReadResult } | undefined = useLoaded(load, address, src).value
  // A result that belongs to another address counts as not read yet, so one file's content isn't
  // shown under another's name.
  return read?.address === address ? read.result : null
}

/** A file that is as it was is not drawn anew. */
function isSame(old: ReadResult, now: ReadResult): boolean {
  // Errors and missing results never count as the same, so a new try replaces them.
  if (!old || !now || 'error' in old || 'error' in now) return false
  return old.bytes.length === now.bytes.length && old.bytes.every((byte, i) => byte === now.bytes[i])
}

/**
 * A failed read becomes a result with an error text instead of a rejection, so it can be shown in
 * the panel like any other outcome.
 */
function readBytes(address: string): Promise<ReadResult> {
  return ipcClient.readFile(address).then(
    bytes => (bytes ? { bytes } : { error: translate('文件不存在或已被移动') }),
    error => ({ error: cleanIpcError(error) }),
  )
}
