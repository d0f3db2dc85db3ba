import type { ContentPart } from '../../shared/models/provider-messages'
import type { ToolResult } from '../../shared/tools/tool'
import type { FileChangeMeta } from '../../shared/workspace'
import { deniedText, type Writer } from './approve-action'

/** What a file tool may use in one call. */
export interface FileToolContext extends Writer, Partial<WindowHelp> {
  /** Folders this turn may touch; the first is every tool's default. */
  roots: readonly string[]
  /** Folders in which writing and editing never ask: an agent's own memory. */
  free: readonly string[]
  /** Versions of files that the model has read or written, by `versionOf`. Where it is absent, it knows all. */
  known?: Set<string> | undefined
  /** Files with keys that the user lets the model read in this call. */
  allowed?: ReadonlySet<string>
  /** What is read lies in none of the user's folders, so no search finds it. */
  isApart?: true
  /** Aborted with the turn. */
  signal: AbortSignal
  backupDir: string
  /** Text of a PDF, Word, Excel or PowerPoint file. */
  extract(path: string): Promise<string>
  /** A picture file as the model gets it, or null for what can't be shown. Absent for models that see nothing. */
  see?(bytes: Uint8Array): Promise<ContentPart | null>
  /** A long one in pieces, or null for any other. */
  seeLong?(bytes: Uint8Array): Promise<ContentPart[] | null>
  /** A file that the user sent or a tool made, by its id. */
  fileOfChat(id: string): Promise<ChatFile | null>
  trash(path: string): Promise<void>
}

export interface ChatFile {
  bytes: Uint8Array
  ext: string
  name?: string | undefined
}

/** What the slides window does with files. */
export interface WindowHelp {
  /** For scans, whose text nobody can extract. `key` names the file's content. */
  drawPdfPage(
    file: { key: string; bytes: Uint8Array },
    page: number,
    signal: AbortSignal,
  ): Promise<{ png: Uint8Array; pages: number }>
}

export type FileTool = (args: Record<string, unknown>, context: FileToolContext) => Promise<ToolResult>

type Meta = Omit<FileChangeMeta, 'kind'>

export function looked(text: string, meta: Meta): ToolResult {
  return { ok: true, text, meta: { kind: 'fs', ...meta } }
}

/** A change that was made. It may be taken back later, so its time is kept. */
export function changed(text: string, meta: Meta): ToolResult {
  return { ok: true, text, meta: { kind: 'fs', ...meta, at: Date.now() }, changed: true }
}

export function denied(meta: Meta): ToolResult {
  return { ok: false, denied: true, text: deniedText, meta: { kind: 'fs', ...meta } }
}
