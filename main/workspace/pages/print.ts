import { basename, extname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import type { FileToolContext } from '../files/file-tool'
import { ToolInputError } from '../tool-failure'
import { resolveToolPath } from '../tool-path'
import { type FolderPage, withFolderPage } from './folder-page'

export interface Printed {
  bytes: Uint8Array
  /** What could not be shown in it. */
  missing: string[]
}

/** In inches. */
const a4 = { width: 8.27, height: 11.69 }

/** HTML on paper, A4 unless its `@page` names another size. */
export function printPage(page: FolderPage, context: FileToolContext): Promise<Printed> {
  return withFolderPage(page, context, async (drawn, missing) => {
    const title = JSON.stringify(basename(page.path, extname(page.path)))
    // Without a title the file would be named after the page's address. Links to it would tell where the folder lies.
    const script = `document.title ||= ${title}
      for (const link of [...document.links])
        if (link.host === location.host && !link.getAttribute('href').startsWith('#')) link.removeAttribute('href')`
    await drawn.run(script, { isolated: true })
    return { bytes: await drawn.print({ paper: a4 }), missing }
  })
}

/** What a model wrote for a PDF. */
export function printWritten(html: string, path: string, context: FileToolContext): Promise<Printed> {
  if (!/<[a-z][^>]*>/i.test(html) || html.startsWith('%PDF')) {
    throw new ToolInputError(translate('要生成 PDF，content 请写成 HTML'))
  }
  const isWhole = /^\s*<!doctype/i.test(html) // without it, browsers draw a page by the rules of old
  return printPage({ html: isWhole ? html : `<!doctype html>${html}`, path }, context)
}

/** Null for what can't be printed. `from` is an id, or the path of a file. */
export async function printFile(
  from: string,
  { bytes, ext }: { bytes: Uint8Array; ext: string },
  context: FileToolContext,
): Promise<Printed | null> {
  if (/^html?$/.test(ext)) {
    return printPage({ html: decodeTextBytes(bytes), path: resolveToolPath(from, context.roots) }, context)
  }
  if (ext !== 'pptx') return null
  const deck = await context.printDeck?.(from)
  return deck ? { bytes: deck, missing: [] } : null
}
