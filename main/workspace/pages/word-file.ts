import type { HiddenPage } from '../../../desktop'
import { decodePercent } from '../../../shared/basics/values'
import {
  type PagePicture,
  type Pages,
  type PictureFile,
  pageScript,
  type Sides,
  type WrittenPage,
  writePageNumbers,
} from '../../documents'
import type { FileToolContext } from '../file-tool'
import { workOnFile } from '../work-on-file'
import { convertOffice } from './convert-office'
import { a4, type FolderPage, type Printed, withFolderPage } from './folder-page'

/** HTML as a Word file, on the paper on which it would be printed. */
export function wordFile(page: FolderPage, context: Parameters<typeof withFolderPage>[1]): Promise<Printed> {
  return withFolderPage(page, context, async (drawn, missing, partAt) => {
    const script = await pageScript()
    const run = (call: string) => drawn.run(`(() => { ${script}\nreturn layer.${call} })()`, { isolated: true })
    const margins = (await run('paperMargins()')) as Sides
    const print = await drawn.print({ paper: a4 })
    const size = sheetOf(print)
    drawn.resize({ width: Math.round(size.width - margins.left - margins.right), height: Math.round(size.height) })
    const written = (await run(`writtenPage(${JSON.stringify([size, margins]).slice(1, -1)})`)) as WrittenPage
    const pictures: PictureFile[] = []
    for (const picture of written.pictures) pictures.push(await pictureFile(picture, drawn, partAt, context))
    writePageNumbers(written, pagesIn(print))
    const bytes = await workOnFile('wordBytes', [written, pictures], context.signal)
    // A word processor may show the file otherwise than a browser the page.
    return { bytes, missing, print: (await convertOffice(bytes, ['docx', 'pdf'], context.signal)) ?? print }
  })
}

/** The page's own rules for its paper are known best from a print. */
export function sheetOf(pdf: Uint8Array): WrittenPage['size'] {
  const [, width, height] = /MediaBox\s*\[\s*0 0 ([\d.]+) ([\d.]+)/.exec(Buffer.from(pdf).toString('latin1')) ?? []
  return { width: Number(width) / 0.75, height: Number(height) / 0.75 }
}

/** How many pages a print has, and on which the targets of its links are. */
function pagesIn(pdf: Uint8Array): Pages {
  const text = Buffer.from(pdf).toString('latin1')
  const pages = Array.from(text.matchAll(/(\d+) 0 obj\s*<<\/Type \/Page\b/g), ([, id]) => id)
  const places = text.matchAll(/\/([^\s/<>[\]()]+) \[(\d+) 0 R \/XYZ/g)
  const targets = new Map(
    Array.from(places, ([, name = '', id]) => [decodePercent(name.replaceAll('#', '%')), pages.indexOf(id) + 1]),
  )
  return { count: pages.length, targets }
}

type PartAt = Parameters<Parameters<typeof withFolderPage>[2]>[2]

/** What word processors may not show as the page does is photographed, such as a drawing or a round portrait. */
async function pictureFile(
  { source, area, isPhoto }: PagePicture,
  drawn: HiddenPage,
  partAt: PartAt,
  { browser }: FileToolContext,
): Promise<PictureFile> {
  if (area) {
    const bytes = await drawn.photograph({ area, scale: 3, ...(isPhoto && { jpeg: 90 }) })
    return { bytes, type: isPhoto ? 'jpeg' : 'png' }
  }
  const [, base64] = /^data:[^,]*;base64,(.*)$/s.exec(source ?? '') ?? []
  const bytes = base64 ? Buffer.from(base64, 'base64') : await partAt(source ?? '')
  if (!bytes || !browser) return null
  const type = bytes[0] === 0xff ? 'jpeg' : 'png'
  const encoded = await browser.platform.pictures.encode(bytes, type) // upright, and without the place where it was taken
  return encoded && { bytes: encoded.bytes, type }
}
