import { fileKind } from '../../../../shared/formats/file-kinds'
import type { ToolResult } from '../../../../shared/tools/tool'
import { documentText } from '../../disk/document-text'
import type { FileToRead } from '../read-file'
import { partOf } from './part-of'
import { lookAtPdf } from './pdf-pages'

/** Its words. Of a PDF that has none, as scans haven't, what its pages look like. */
export async function readDocument(file: FileToRead): Promise<ToolResult> {
  const { path, args, context } = file
  try {
    return partOf(file, await documentText(path, context))
  } catch (error) {
    if (fileKind(path) !== 'pdf') throw error
    return lookAtPdf(path, args, context, error)
  }
}
