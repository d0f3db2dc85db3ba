import type { EditText } from '../../../shared/studio/edit-spec'

/** The one that we ship. */
const ownSerif = '"Noto Serif SC Variable"'

export const sansFontStack =
  '"PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", "Noto Sans CJK SC", "Source Han Sans SC", "Hiragino Sans GB", "Segoe UI", system-ui, sans-serif'
export const serifFontStack = `${ownSerif}, "Songti SC", "Noto Serif CJK SC", "Source Han Serif SC", "SimSun", Georgia, serif`

/** A face that the page has loaded, for a thread, which has no style sheets. */
export interface FontFaceCopy {
  source: string
  unicodeRange: string
  weight: string
}

/** A canvas waits for no font. This one comes in slices, so it is loaded for the very characters that will be drawn. */
export async function loadFontsFor(texts: EditText[]): Promise<FontFaceCopy[]> {
  const characters = texts.map(({ font, text }) => (font === 'serif' ? text : '')).join('')
  if (!characters) return []
  const loaded = await document.fonts.load(`600 40px ${ownSerif}`, `${characters} `).catch(() => []) // the next of the stack will do
  const ranges = new Set(loaded.map(({ unicodeRange }) => unicodeRange))
  return [...document.styleSheets].flatMap(({ cssRules, href }) =>
    [...cssRules].flatMap(rule => {
      if (!(rule instanceof CSSFontFaceRule)) return []
      const [unicodeRange, weight] = ['unicode-range', 'font-weight'].map(name => rule.style.getPropertyValue(name))
      if (!unicodeRange || !weight || !ranges.has(unicodeRange)) return []
      const source = rule.style
        .getPropertyValue('src')
        .replace(/url\("(.*?)"\)/g, (_, address) => `url("${new URL(address, href ?? document.baseURI)}")`)
      return [{ source, unicodeRange, weight }]
    }),
  )
}

/** In a thread. */
export async function loadFaces(copies: FontFaceCopy[]): Promise<void> {
  const fonts: FontFaceSet = Reflect.get(globalThis, 'fonts')
  const faces = copies.map(({ source, ...how }) => new FontFace(ownSerif.slice(1, -1), source, how))
  for (const face of faces) fonts.add(face)
  await Promise.all(faces.map(face => face.load()))
}
