// These packages are installed only when the measurements run.
declare module 'gpt-tokenizer' {
  export function countTokens(text: string): number
}
declare module 'write-file-atomic' {
  // Writes a temporary file and renames it over the target, so that a reader meets the old text or
  // the new one, but no half-written file.
  const writeFileAtomic: { sync(path: string, text: string): void }
  export default writeFileAtomic
}
declare module 'diff' {
  export function structuredPatch(
    oldName: string,
    newName: string,
    before: string,
    after: string,
    oldHeader: string,
    newHeader: string,
    options: { context: number },
  ): object
}
declare module 'mammoth' {
  // `value` is the plain text of the document, without its formatting.
  const mammoth: { extractRawText(document: { buffer: Buffer }): Promise<{ value: string }> }
  export default mammoth
}
declare module 'xlsx' {
  export function write(book: object, options: { type: 'array'; bookType: string }): ArrayBuffer
  interface Sheet {
    [cell: string]: unknown
  }
  export function read(bytes: Uint8Array): { SheetNames: string[]; Sheets: Record<string, Sheet> }
  // `header: 1` asks for rows as arrays of cells. Without it the first row would give the keys and
  // the others would come as objects, which this type does not describe.
  export const utils: { sheet_to_json(sheet: Sheet | undefined, options: { header: 1 }): unknown[][] }
}
declare module 'openai' {
  interface Chunk {
    /**
     * A chunk holds only the piece of text that is new. `content` can be missing or null, as in a
     * chunk that only ends the answer, so callers need a fallback before they join the pieces.
     */
    choices: { delta: { content?: string | null } }[]
  }
  export default class OpenAI {
    constructor(options: { baseURL: string; apiKey: string })
    /**
     * True only for requests with `stream: true`; others are answered with one whole object that
     * cannot be iterated.
     */
    chat: { completions: { create(request: object): Promise<AsyncIterable<Chunk>> } }
  }
}
declare module 'diff' {
  export function structuredPatch(
    oldName: string,
    newName: string,
    before: string,
    after: string,
    oldHeader: string,
    newHeader: string,
    options: { context: number },
  ): unknown
}
declare module 'react-markdown' {
  import type { FC } from 'react'

  const ReactMarkdown: FC<{ children: string; remarkPlugins: unknown[]; rehypePlugins: unknown[] }>
  export default ReactMarkdown
}
/**
 * Declared without a body, so whatever is imported from it has the type `any` and the compiler
 * checks none of its uses.
 */
declare module 'remark-gfm'
declare module 'remark-math'
declare module 'rehype-katex'
declare module '@mozilla/readability' {
  export class Readability {
    constructor(document: Document)
    /**
     * Null when no article is found. Parsing also changes the document it was given, so each run
     * needs a fresh one.
     */
    parse(): { content?: string | null; textContent?: string | null } | null
  }
}
declare module 'jsdom' {
  export class JSDOM {
    constructor(html: string)
    readonly window: { document: Document }
  }
}
declare module 'minisearch' {
  export default class MiniSearch {
    /**
     * `tokenize` replaces the usual splitting into words, for the documents and by default for the
     * queries too, so that both are cut in the same way.
     */
    constructor(options: { fields: string[]; tokenize(text: string): string[] })
    readonly documentCount: number
    /**
     * Other fields than `id` may be passed in a variable; those named in `fields` are the ones
     * searched.
     */
    add(document: { id: string }): void
    search(query: string): { id: string }[]
  }
}
declare module 'ajv' {
  export default class Ajv {
    constructor(options: { strict: boolean })
    /**
     * Compiling is the costly step. The function it returns can be kept and used for many values.
     */
    compile(schema: object): (value: unknown) => boolean
  }
}
declare module 'pptxgenjs' {
  export default class PptxGenJS {
    layout: string
    addSlide(): {
      addImage(options: object): void
      addTable(rows: object[][], options: object): void
      addText(paragraphs: object[], options: object): void
    }
    stream(options: { compression: boolean }): Promise<Uint8Array>
  }
}
declare module 'croner' {
  export class Cron {
    constructor(expression: string)
    /**
     * Null when the expression has no further time after the given one.
     */
    nextRun(after: Date): Date | null
  }
}
declare module 'mediabunny'
declare module 'gifenc'
