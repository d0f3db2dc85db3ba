import { notesShape, type SlideLines, slidesIn, slidesText } from '../../../../shared/office/slides-text'
import { attributeOf } from '../../../../shared/office/xml'
import type { ChangedSlide, FittedSlide } from '../../../../shared/slides/jobs'
import type { TemplatePart } from '../../../../shared/slides/template'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { OfficePackage } from '../../../shell/disk/office-package'
import { addNotes, arrangeSlides, asInherited, pageSizeOf } from '../../../slides/pptx/own-deck'
import { slideLines, withSlideLines } from './slide-lines'

interface Slide extends Required<SlideLines> {
  part: string
  /** Nothing but words is on it. */
  isPlain: boolean
}

type NextSlide = Required<SlideLines> & { number: number }

/** The user's own PowerPoint file, of which slides, their lines and their notes are changed. */
export class SlidesText {
  /** The pages on which it prints the slides that may look different now: their words need more room, or they are new. */
  readonly grown: number[] = []

  private constructor(
    private readonly file: OfficePackage,
    private readonly slides: Slide[],
  ) {}

  /** Null for what is no PowerPoint file. */
  static async open(bytes: Buffer): Promise<SlidesText | null> {
    const file = await OfficePackage.open(bytes).catch(() => null)
    const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !main) return null
    const slides: Slide[] = []
    for (const part of await slideParts(file, main)) {
      const [xml, notes] = [await file.text(part), await notesOf(file, part)]
      const isPlain = !/<p:(?:pic|graphicFrame)\b/.test(xml)
      slides.push({ part, isPlain, lines: slideLines(xml), notes: slideLines(notes.shape) })
    }
    return new SlidesText(file, slides)
  }

  /** As `read_file` shows it. */
  get text(): string {
    return slidesText(this.slides)
  }

  /** `fitWords`: measures what has changed. Nothing comes back where nobody can. */
  async rewrite(
    text: string,
    fitWords: (slide: ChangedSlide) => Promise<FittedSlide | undefined>,
  ): Promise<OfficePackage> {
    const next = slidesIn(text)
    if (!next?.length) {
      throw new ToolInputError(translate('每张幻灯片前面要有 "--- 幻灯片 1 ---" 这样的一行，至少要留一张'))
    }
    const order = this.sourcesOf(next)
    const isSame = order.length === this.slides.length && order.every(({ part }, i) => part === this.slides[i]?.part)
    const parts = isSame ? order.map(({ part }) => part) : await arrangeSlides(this.file, order)
    let page = 0
    for (const [i, { lines, notes }] of next.entries()) {
      const part = parts[i] ?? ''
      const xml = await this.file.text(part)
      const isHidden = /<p:sld\s[^<>]*\bshow="(?:0|false)"/.test(xml)
      if (!isHidden) page++
      const isCopy = order[i]?.isCopy
      if (!isEqual(slideLines(xml), lines)) {
        const written = withSlideLines(xml, lines, isCopy)
        // A damaged layout is no reason to refuse the words.
        const fitted = await changedSlide(this.file, part, xml, written).then(fitWords, () => undefined)
        this.file.putXml(part, fitted?.smaller ?? written)
        if ((fitted?.isGrown !== false || isCopy) && !isHidden) this.grown.push(page)
      }
      const old = await notesOf(this.file, part)
      if (isEqual(slideLines(old.shape), notes)) continue
      if (old.shape)
        this.file.putXml(
          old.part,
          old.xml.replace(old.shape, () => withSlideLines(old.shape, notes)),
        )
      else await addNotes(this.file, part, notes.join('\n'))
    }
    return this.file
  }

  /** Which slide each of the next ones was: the one with its words, else the one with its number. All others are new. */
  private sourcesOf(next: readonly NextSlide[]): { part: string; isCopy: boolean }[] {
    const free = new Set(this.slides)
    const found: (Slide | undefined)[] = next.map(() => undefined)
    const hasNumber = (slide: Slide, { number }: NextSlide) => slide === this.slides[number - 1]
    const hasWords = (slide: Slide, { lines }: NextSlide) => isEqual(slide.lines, lines)
    // Several may say the same, or nothing.
    for (const signs of [[hasNumber, hasWords], [hasWords], [hasNumber]]) {
      for (const [i, one] of next.entries()) {
        const slide = found[i] ?? [...free].find(slide => signs.every(fits => fits(slide, one)))
        if (slide) free.delete(slide)
        found[i] = slide
      }
    }
    return next.map(({ lines }, i) => {
      const slide = found[i]
      return { part: (slide ?? this.modelFor(lines, found, i)).part, isCopy: !slide }
    })
  }

  /** What a new slide looks like: the one that it doubles, else one near it that has no pictures and is no cover. */
  private modelFor(lines: readonly string[], found: readonly (Slide | undefined)[], place: number): Slide {
    const near = [...found.slice(0, place).reverse(), ...found.slice(place), ...this.slides].filter(
      slide => slide !== undefined,
    )
    const isLike = (slide: Slide) =>
      slide.isPlain && slide !== this.slides[0] && slide.lines.length > 1 === lines.length > 1
    return (this.slides.find(slide => isEqual(slide.lines, lines)) ?? near.find(isLike) ?? near[0]) as Slide
  }
}

const isEqual = (one: readonly string[], other: readonly string[]) => one.join('\n') === other.join('\n')

/** In the order in which they are read. `main` lists them. */
export async function slideParts(file: OfficePackage, main: string): Promise<Set<string>> {
  const links = await file.linksOf(main)
  const listed = [...(await file.text(main)).matchAll(/<p:sldId\s([^>]*)>/g)].map(([, attributes = '']) =>
    links.find(({ id }) => id === attributeOf(attributes, 'r:id')),
  )
  return new Set(listed.flatMap(link => link?.part ?? []))
}

/** With what its words have from elsewhere in the file. */
async function changedSlide(file: OfficePackage, slide: string, before: string, after: string): Promise<ChangedSlide> {
  const main = await linked(file, '', 'officeDocument')
  const layout = await linked(file, slide, 'slideLayout')
  const master = await linked(file, layout.part, 'slideMaster')
  const { xml: theme } = await linked(file, master.part, 'theme')
  // A size is written where words say how they look.
  const sayingLooks = (xml: string) => xml.replace(/<a:(?:r|fld)(?:\s[^<>]*)?>(?!\s*<a:rPr[\s/>])/g, '$&<a:rPr/>')
  return {
    template: { size: pageSizeOf(main), theme, master, layouts: [layout], others: [], slides: [], media: {} },
    before: asInherited(sayingLooks(before), main),
    after: asInherited(sayingLooks(after), main),
  }
}

/** `shape` holds the words. All are empty where there are no notes. */
async function notesOf(file: OfficePackage, slide: string) {
  const notes = await linked(file, slide, 'notesSlide')
  return { ...notes, shape: notesShape(notes.xml) }
}

/** What a part leads to. Empty where there is no such thing. */
async function linked(file: OfficePackage, from: string, kind: string): Promise<TemplatePart> {
  const part = (await file.linksOf(from)).find(link => link.kind === kind)?.part ?? ''
  return { part, xml: part && (await file.text(part)), rels: {} }
}
