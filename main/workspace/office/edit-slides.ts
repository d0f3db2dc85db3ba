/*
 * Shows the words of a PowerPoint file as plain text and writes a changed version of that text
 * back into its slides. `open` finds the slides and cuts them into lines, `text` joins these under
 * numbered headings, and `rewrite` splits at the same headings, so both have to keep the same
 * format.
 */
import { escapeXml } from '../../../shared/office/write-xml'
import { attributeOf } from '../../../shared/office/xml'
import { OfficePackage } from '../../shell/disk/office-package'
import { ToolInputError } from '../tool-failure'
import { linesOf, onlyWords, type Piece, textOf, withLines } from './edit-word'

interface Slide {
  part: string
  xml: string
  /** Without the blank ones. */
  lines: Piece[][]
}

/** The user's own PowerPoint file, of which only words are changed. */
export class SlidesText {
  private constructor(
    private readonly file: OfficePackage,
    private readonly slides: Slide[],
  ) {}

  /** Null for what is no PowerPoint file. */
  static async open(bytes: Buffer): Promise<SlidesText | null> {
    const file = await OfficePackage.open(bytes).catch(() => null)
    const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !main) return null
    const links = await file.linksOf(main)
    // The order of the slides is that of this list, not that of the links or file names.
    const listed = [...(await file.text(main)).matchAll(/<p:sldId\s([^>]*)>/g)].map(([, attributes = '']) =>
      links.find(({ id }) => id === attributeOf(attributes, 'r:id')),
    )
    const slides: Slide[] = []
    // A part listed twice is read once, and an entry without a link is passed over.
    for (const part of new Set(listed.flatMap(link => link?.part ?? []))) {
      const xml = await file.text(part)
      slides.push({ part, xml, lines: linesOf(xml, tokens).filter(pieces => textOf(pieces).trim()) })
    }
    return new SlidesText(file, slides)
  }

  /** As `read_file` shows it. */
  get text(): string {
    return this.slides.map(({ lines }, i) => `--- 幻灯片 ${i + 1} ---\n${lines.map(textOf).join('\n')}`).join('\n\n')
  }

  rewrite(text: string): OfficePackage {
    const [, ...next] = text.split(/^--- 幻灯片 \d+ ---\n/m)
    // A heading that was added or removed leaves no way to tell which words belong to which slide.
    if (next.length !== this.slides.length) throw new ToolInputError(onlyWords())
    this.slides.forEach(({ part, xml, lines }, i) => {
      const own = (next[i] ?? '').replace(/\n\n$/, '')
      // A slide with the same words is not written, so its XML stays untouched.
      if (own === lines.map(textOf).join('\n')) return
      this.file.putXml(
        part,
        withLines(xml, lines, own.split('\n'), words => `<a:t>${escapeXml(words)}</a:t>`),
      )
    })
    return this.file
  }
}

/** What comes again for old programs, the texts, and what ends a line. */
const tokens =
  /<(\/?)mc:Fallback(?:\s[^<>]*?)?(\/?)>|<a:t(?:\s[^<>]*)?>([^<]*)<\/a:t>|<(?:\/a:p|a:br(?:\s[^<>]*)?\/?)>/g
