import { type OfficePackage, relationship } from '../../../shell/disk/office-package'
import { writePicture } from '../new-word/word-picture'
import type { WordPart } from './word-part'
import { wordMarkup } from './word-runs'
import { textWidth } from './word-tables'

/** One that an edit brings into a Word file, as a `mark` of Markdown. In the new text, a `sign` stands for it. */
export type NewPicture = Record<'mark' | 'sign' | 'name', string> & { bytes: Uint8Array; width: number; height: number }

/** Gives a part its new text, with pictures in the places of their signs: as wide as those that stood there. */
export async function rewritePart(xml: string, pictures: NewPicture[], part: WordPart, file: OfficePackage) {
  const links = await file.linksOf(part.name)
  const placed = pictures.reduce((all, { sign, name, bytes, width, height }) => {
    const old = part.frames.get(sign) ?? ''
    const oldWidth = Number(/<wp:extent cx="(\d+)"/.exec(old)?.[1]) / 9525
    return all.replaceAll(wordMarkup(sign), (_, at: number) => {
      const id = Math.floor(Math.random() * 2 ** 30) // no two pictures of a file may have the same
      const [link, media] = [`picture${id}`, `word/media/picture${id}.${bytes[0] === 0xff ? 'jpeg' : 'png'}`]
      file.put(media, bytes)
      links.push({ ...relationship(link, 'image', part.name, media), kind: 'image', part: media })
      const cell = all.slice(all.lastIndexOf('<w:tcW ', at), at)
      const [, inCell] = /^<w:tcW w:w="(\d+)" w:type="dxa"(?!.*<\/w:tc>)/s.exec(cell) ?? []
      const room = (inCell ? Number(inCell) - 216 : textWidth(all, at)) / 15
      const scale = Math.min(oldWidth / width || Math.min(1, room / width), 600 / height) // a sheet on its side is as high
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
