import type { EditText } from '../../../shared/studio/edit-spec'

/** The one that we ship. */
const ownSerif = '"Noto Serif SC Variable"'

export const sansFontStack =
  '"PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", "Noto Sans CJK SC", "Source Han Sans SC", "Hiragino Sans GB", "Segoe UI", system-ui, sans-serif'
export const serifFontStack = `${ownSerif}, "Songti SC", "Noto Serif CJK SC", "Source Han Serif SC", "SimSun", Georgia, serif`

/** A canvas waits for no font. This one comes in slices, so it is loaded for the very characters that will be drawn. */
export async function loadFontsFor(texts: EditText[]): Promise<void> {
  const characters = texts.map(({ font, text }) => (font === 'serif' ? text : '')).join('')
  if (!characters) return
  await document.fonts.load(`600 40px ${ownSerif}`, `${characters} `).catch(() => {}) // the next of the stack will do
}
