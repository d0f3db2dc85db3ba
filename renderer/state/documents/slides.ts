import { paragraphLines } from './paragraph-lines'
import { openZip } from './zip'

const slideEntry = /^ppt\/slides\/slide(\d+)\.xml$/

/** The lines of each slide, in the order of the file's slide numbers. Blank lines are left out. */
export function pptxSlides(bytes: Uint8Array): string[][] {
  const zip = openZip(bytes)
  return numbered(zip.names, slideEntry).map(name =>
    paragraphLines(zip.text(name) ?? '', 'a').filter(line => line.trim()),
  )
}

export function pptxText(bytes: Uint8Array): { text: string; pages: number } {
  const slides = pptxSlides(bytes)
  const text = slides.map((lines, i) => `--- 幻灯片 ${i + 1} ---\n${lines.join('\n')}`).join('\n\n')
  return { text, pages: slides.length }
}

/** Entries whose name matches, by the number in it. */
export function numbered(names: string[], pattern: RegExp): string[] {
  const numberOf = (name: string) => Number(pattern.exec(name)?.[1])
  return names.filter(name => pattern.test(name)).sort((one, other) => numberOf(one) - numberOf(other))
}
