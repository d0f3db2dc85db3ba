import { type OfficePackage, relationship } from '../../../shell/disk/office-package'
import { writePicture } from '../new-word/word-picture'
import { attributesOf } from '../restyle/word-properties'
import type { WordPart } from './word-part'
import { withFilledPlaces } from './word-places'
import { withoutNews } from './word-restarts'
import { wordMarkup } from './word-runs'
import { textWidth } from './word-tables'

/** One that an edit brings into a Word file, as a `mark` of Markdown. In the new text, a `sign` stands for it. */
export type NewPicture = Record<'mark' | 'sign' | 'name', string> & { bytes: Uint8Array; width: number; height: number }

/** Gives a part its new text, with pictures in the places of their signs: as wide as those that stood there. */
export async function rewritePart(made: string, pictures: NewPicture[], part: WordPart, file: OfficePackage) {
  const links = await file.linksOf(part.name)
  const xml = withFilledPlaces(withoutNews(made))
  const placed = pictures.reduce((all, { sign, name, bytes, width, height }) => {
    const old = part.frames.get(sign) ?? ''
    const oldWidth = Number(/<wp:extent cx="(\d+)"/.exec(old)?.[1]) / 9525
    return all.replaceAll(wordMarkup(sign), (_, at: number) => {
      const id = Math.floor(Math.random() * 2 ** 30) // no two pictures of a file may have the same
      const [link, media] = [`picture${id}`, `word/media/picture${id}.${bytes[0] === 0xff ? 'jpeg' : 'png'}`]
      file.put(media, bytes)
      links.push({ ...relationship(link, 'image', part.name, media), kind: 'image', part: media })
      const { room = textWidth(all, at), usual = width } = cellAt(all, at) ?? {}
      const scale = Math.min((oldWidth || Math.min(usual, room / 15)) / width, 600 / height) // a sheet on its side is as high
      const drawn = writePicture({ id, link, name, width: width * scale, height: height * scale })
      const parts = [/<wp:extent\b[^<>/]*/, /<wp:docPr\b.*<\/a:graphic>/s]
      return oldWidth ? parts.reduce((frame, one) => frame.replace(one, () => one.exec(drawn)?.[0] ?? ''), old) : drawn
    })
  }, xml)
  if (placed === xml) return file.rewrite(part.name, xml)
  file.setRelationships(part.name, links)
  const fixedLines = /w:lineRule="exact"(?=(?:(?!<\/w:p>).)*?r:embed="picture\d)/gs // they would hide most of one
  return file.rewrite(part.name, placed.replace(fixedLines, 'w:lineRule="atLeast"'))
}

/** How wide the text of a cell is, in twentieths of a point, and the pictures in its column, in pixels. */
function cellAt(xml: string, at: number): { room: number; usual: number | undefined } | undefined {
  const start = xml.lastIndexOf('<w:tbl>', at)
  const above = xml.slice(start, at).split('</w:tr>')
  if (start < 0 || above.at(-1)?.includes('</w:tbl>')) return undefined
  const table = xml.slice(start, xml.indexOf('</w:tbl>', at))
  const rows = table.split('</w:tr>').map(row => row.split('</w:tc>'))
  const row = rows[above.length - 1] ?? []
  const column = (above.at(-1)?.split('</w:tc>').length ?? 1) - 1
  const size = attributesOf(/<w:tcW\b[^<>]*>/.exec(row[column] ?? '')?.[0])
  const width = size['w:type'] === 'dxa' ? Number(size['w:w']) : textWidth(xml, at) / (row.length - 1)
  const [usual] = rows.flatMap(cells => /(?<=<wp:extent cx=")\d+/.exec(cells[column] ?? '') ?? [])
  return { room: width - 216, usual: usual ? Number(usual) / 9525 : undefined }
}
