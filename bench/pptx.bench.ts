/*
 * Builds one deck of 40 slides in memory and has it written by our writer and by pptxgenjs, the
 * latter with and without compression. The slides are made of our own elements; `writeTheirs`
 * translates them into the library's calls while the clock runs. Pictures are made once beforehand
 * and shared by all three. The files stay on the disk until their sizes have been read, and then
 * the folder goes.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import PptxGenJS from 'pptxgenjs'
import sharp from 'sharp'
import { type DeckWriteInput, writeDeck } from '../main/slides/pptx'
import type { Box, ImageElement, TableElement, TextElement } from '../shared/slides/elements'
import { runsText } from '../shared/slides/paragraphs'
import { deckThemes } from '../shared/slides/themes'
import { ms, race, row, times } from './measure'

const theme = deckThemes.clarity
const count = (length: number) => Array.from({ length }, (_, i) => i)

type Piece = TextElement | TableElement | ImageElement

/** A title and five points, beside a table or a picture in turn. */
function slideOf(n: number): Piece[] {
  const words = (box: Box, size: number, lines: string[]): TextElement => {
    // Several lines become bullet points; a single line, such as the title, stays plain.
    const paras = lines.map(text => ({ runs: [{ text }], bullet: lines.length > 1 }))
    return { t: 'text', ...box, paras, size, line: size * 1.5, color: theme.text }
  }
  // The points use the same box moved to x 56. They end at 456 and so stay clear of what starts at
  // 500.
  const right = { x: 500, y: 120, w: 400, h: 300 }
  // Six rows of 50 fill the height of 300, as four columns of 100 fill the width of 400. Row 3,
  // column 1 of slide 2 reads `6.1 秒`.
  const rows = count(6).map(r => ({ h: 50, header: r === 0, cells: count(4).map(c => `${n * r}.${c} 秒`) }))
  return [
    words({ x: 56, y: 40, w: 848, h: 40 }, 26, [`What experiment ${n} shows`]),
    words(
      { ...right, x: 56 },
      18,
      count(5).map(i => `Point ${i} of slide ${n}: 显存随长度的平方增长`),
    ),
    n % 2
      ? { t: 'table', ...right, cols: [100, 100, 100, 100], rows, size: 14, pad: 6 }
      : { t: 'image', ...right, src: String(n) },
  ]
}

/** The same 40 slides, from their elements to the file on the disk. */
export async function main(): Promise<void> {
  const slides = count(40).map(slideOf)
  const photos = new Map<string, Buffer>()
  // Noise gives the JPEG encoder something to store; a flat grey would shrink to almost nothing
  // and make the sizes say little about pictures.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  for (const piece of slides.flat()) {
    // sharp does no work until an output is asked for, so the pieces without a picture cost next
    // to nothing here.
    const photo = sharp({ create: { width: 80, height: 60, channels: 3, background: 'grey', noise } })
    // Pictures stand on the slides with even numbers, which makes 20 of them, enlarged from 80 ×
    // 60 to 1200 × 900. The key is the slide's number, the same as in `src`.
    if (piece.t === 'image')
      photos.set(
        piece.src,
        await sharp(await photo.png().toBuffer())
          .resize(1200)
          .jpeg()
          .toBuffer(),
      )
  }
  const media: DeckWriteInput['media'] = new Map([...photos].map(([key, data]) => [key, { data, ext: 'jpeg' }]))
  const folder = mkdtempSync(join(tmpdir(), 'pptx-'))
  const path = (name: string) => join(folder, `${name}.pptx`)
  try {
    // Each round writes over the files of the one before, so the sizes below are those of the last
    // round.
    const time = await race(7, {
      ours: () => writeDeck({ title: 'Talk', theme, slides: slides.map(els => ({ els })), media }, path('ours')),
      packed: () => writeTheirs(slides, photos, path('packed'), true),
      unpacked: () => writeTheirs(slides, photos, path('unpacked'), false),
    })
    const size = (name: string) => statSync(path(name)).size
    // Time and size are each compared with the better of the library's two settings, which need
    // not be the same one for both.
    const fastest = Math.min(time.packed, time.unpacked)
    const smallest = Math.min(size('packed'), size('unpacked'))
    row(
      '40 slides as a PowerPoint file',
      ms(time.ours),
      `${times(time.ours, fastest)} pptxgenjs at its fastest`,
      '1 times',
    )
    row(
      '  its size',
      `${Math.round(size('ours') / 1024)} KB`,
      `${times(size('ours'), smallest)} pptxgenjs at its smallest`,
      '1 times',
    )
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function writeTheirs(
  slides: Piece[][],
  photos: Map<string, Buffer>,
  path: string,
  compression: boolean,
): Promise<void> {
  const deck = new PptxGenJS()
  deck.layout = 'LAYOUT_WIDE'
  for (const pieces of slides) {
    const slide = deck.addSlide()
    for (const piece of pieces) {
      // Our elements are measured in points, 72 to the inch, and pptxgenjs wants inches. The
      // slide's 960 points become 13.33 inches, the width of `LAYOUT_WIDE`.
      const inches = { x: piece.x / 72, y: piece.y / 72, w: piece.w / 72, h: piece.h / 72 }
      if (piece.t === 'image') {
        // The library takes the picture as a data URL, so turning it into base64 is part of its
        // measured time.
        slide.addImage({ ...inches, data: `image/jpeg;base64,${photos.get(piece.src)?.toString('base64')}` })
        continue
      }
      // `slice(1)` drops the leading `#`, as the library takes bare hex digits.
      const look = { ...inches, fontSize: piece.size, fontFace: theme.body.latin, color: theme.text.slice(1) }
      if (piece.t === 'table') {
        const cells = piece.rows.map(({ cells, header }) => cells.map(text => ({ text, options: { bold: header } })))
        slide.addTable(cells, { ...look, border: { pt: 0.75, color: theme.line.slice(1) } })
      } else {
        // `breakLine` ends the paragraph after each text; without it the points would run on in
        // one line.
        const paragraphs = piece.paras.map(({ runs, bullet }) => ({
          text: runsText(runs),
          options: { bullet, breakLine: true },
        }))
        slide.addText(paragraphs, { ...look, lineSpacing: piece.line })
      }
    }
  }
  // Only as a stream does it heed `compression`.
  await writeFile(path, await deck.stream({ compression }))
}
