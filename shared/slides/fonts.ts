/** One typeface: PowerPoint names a face for each script, the browser takes a list. */
export interface FontTriple {
  latin: string
  /** For East Asian text. */
  ea: string
  /** For Arabic and Hebrew, where it isn't the Latin one. */
  cs?: string
  css: string
}

/** The words of Urdu's Nastaliq slope down, and take nearly two lines of other letters. */
export const leastPitch = ({ latin, cs = latin }: Pick<FontTriple, 'latin' | 'cs'>) =>
  /nasta|urdu typesetting/i.test(cs) ? 1.9 : 0

export const sansFont: FontTriple = {
  latin: 'Segoe UI',
  ea: 'Microsoft YaHei',
  css: "'Segoe UI', Selawik, 'Microsoft YaHei', 'PingFang SC', 'Hiragino Sans GB', 'Noto Sans CJK SC', 'Source Han Sans SC', sans-serif",
}

export const serifFont: FontTriple = {
  latin: 'Georgia',
  ea: 'SimSun',
  cs: 'Times New Roman',
  css: "Georgia, 'SimSun', 'Songti SC', 'Noto Serif CJK SC', 'Source Han Serif SC', 'Times New Roman', serif",
}

/** Code takes its East Asian face from the words around it. */
export const monoFont: Omit<FontTriple, 'ea'> = {
  latin: 'Consolas',
  css: "Consolas, 'Cascadia Mono', Menlo, monospace",
}

/** Chinese faces by the names people call them, with what stands in for them on other systems. First match wins. */
const chineseFontTable: { name: RegExp; ea: string; latin?: string; css: string }[] = [
  {
    name: /^(微软雅黑|雅黑|microsoft ?yahei)/i,
    ea: 'Microsoft YaHei',
    latin: 'Microsoft YaHei',
    css: "'Microsoft YaHei', 'PingFang SC', 'Noto Sans CJK SC', 'Source Han Sans SC'",
  },
  {
    name: /^(等线|dengxian)/i,
    ea: 'DengXian',
    latin: 'DengXian',
    css: "DengXian, 'Microsoft YaHei', 'PingFang SC', 'Noto Sans CJK SC'",
  },
  {
    name: /^(思源黑体|source ?han ?sans|noto ?sans ?(cjk|sc))/i,
    ea: 'Source Han Sans SC',
    latin: 'Source Han Sans SC',
    css: "'Source Han Sans SC', 'Noto Sans CJK SC', 'Microsoft YaHei', 'PingFang SC'",
  },
  { name: /^(黑体|simhei)/i, ea: 'SimHei', css: "SimHei, 'Heiti SC', 'Microsoft YaHei', 'Noto Sans CJK SC'" },
  {
    name: /^(思源宋体|source ?han ?serif|noto ?serif ?(cjk|sc))/i,
    ea: 'Source Han Serif SC',
    css: "'Source Han Serif SC', 'Noto Serif CJK SC', SimSun, 'Songti SC'",
  },
  {
    name: /^(宋体|simsun|songti)/i,
    ea: 'SimSun',
    latin: 'Times New Roman',
    css: "SimSun, 'Songti SC', 'Noto Serif CJK SC'",
  },
  { name: /^(华文中宋|stzhongsong)/i, ea: 'STZhongsong', css: "STZhongsong, SimSun, 'Songti SC', 'Noto Serif CJK SC'" },
  { name: /^(楷体|kaiti|stkaiti)/i, ea: 'KaiTi', css: "KaiTi, STKaiti, 'Kaiti SC', 'AR PL UKai CN', serif" },
  { name: /^(仿宋|fangsong)/i, ea: 'FangSong', css: 'FangSong, STFangsong, SimSun, serif' },
  {
    name: /^(苹方|pingfang)/i,
    ea: 'PingFang SC',
    latin: 'PingFang SC',
    css: "'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC'",
  },
]

const serifFacePattern = /times|georgia|cambria|garamond|minion|serif/i

const wideFacePattern =
  /verdana|orbitron|montserrat|poppins|gotham|proxima|raleway|open sans|noto sans|lucida|lexend|manrope|nunito|exo|bold|black|heavy/i

/** Free faces whose letters are exactly as wide. */
const twins: [name: RegExp, face: string][] = [
  [/^calibri/i, 'Carlito'],
  [/^cambria/i, 'Caladea'],
  [/^segoe ui/i, 'Selawik'],
  [/^arial narrow/i, 'Liberation Sans Narrow'],
  [/^arial(?! black)/i, 'Liberation Sans'],
  [/^times new roman/i, 'Liberation Serif'],
  [/^courier new/i, 'Liberation Mono'],
  [/^georgia/i, 'Gelasio'],
]

export const twinOf = (name: string) => twins.find(([named]) => named.test(name))?.[1]

/** Free faces that are nearly as wide as others. First match wins. */
const standInTable: [name: RegExp, faces: string[]][] = [
  [/courier|consolas|menlo|mono\b/i, ["'Liberation Mono'", "'DejaVu Sans Mono'"]],
  // Georgia's bold figures are nearly half as wide again as those of Times.
  [/georgia/i, ["'DejaVu Serif'", "'Times New Roman'"]],
  [/palatino|book antiqua/i, ['P052', "'TeX Gyre Pagella'", "'URW Palladio L'", 'Palatino']],
  [/bookman/i, ["'URW Bookman'", "'TeX Gyre Bonum'", "'URW Bookman L'", "'DejaVu Serif'"]],
  [/century schoolbook|^century$/i, ['C059', "'TeX Gyre Schola'", "'Century Schoolbook L'", "'DejaVu Serif'"]],
  [/century gothic|avant ?garde/i, ["'URW Gothic'", "'TeX Gyre Adventor'", "'URW Gothic L'", 'Verdana']],
  [/comic sans|script|handwriting|brush|chalkboard|bradley hand|segoe print/i, ['Z003', "'URW Chancery L'", 'cursive']],
]

/** For a Latin face that this computer lacks: what takes about its room, so that words fit where it is there. */
export function standIns(name: string, isSerif?: boolean): string[] {
  const twin = twinOf(name)
  return [...(twin ? [`'${twin}'`] : []), ...alikeFaces(name, isSerif)]
}

function alikeFaces(name: string, isSerif = serifFacePattern.test(name)): string[] {
  if (hasChinese(name)) return []
  const [, known] = standInTable.find(([named]) => named.test(name)) ?? []
  if (known) return known
  if (isSerif) return ["'Times New Roman'", "'Liberation Serif'"]
  return wideFacePattern.test(name) ? ['Verdana', "'DejaVu Sans'"] : ['Arial', "'Liberation Sans'"]
}

export function hasChinese(text: string): boolean {
  return /[\u3400-\u9fff]/.test(text)
}

/** Korean breaks its lines between words, where Chinese and Japanese break them anywhere. */
export function hasKorean(text: string): boolean {
  return /[\uac00-\ud7af]/.test(text)
}

export function isChineseFace(written: string): boolean {
  const name = plainFaceName(written)
  return hasChinese(name) || chineseFontTable.some(entry => entry.name.test(name))
}

/** A name says the face of one script only; the other keeps that of `fallback`. */
export function resolveFont(written: string, fallback: FontTriple): FontTriple {
  const name = plainFaceName(written)
  if (!name) return fallback
  const known = chineseFontTable.find(entry => entry.name.test(name))
  if (known) {
    const latin = known.latin ?? fallback.latin
    const generic = serifFacePattern.test(latin) ? 'serif' : 'sans-serif'
    return { latin, ea: known.ea, css: `${known.latin ? '' : `'${latin}', `}${known.css}, ${generic}` }
  }
  if (hasChinese(name))
    return { latin: fallback.latin, ea: name, css: `'${fallback.latin}', '${name}', ${fallback.css}` }
  return { latin: name, ea: fallback.ea, css: `'${name}', ${fallback.css}` }
}

/** Names of faces come from models and templates, and go into style sheets. */
export function plainFaceName(name: string): string {
  return name
    .replace(/["'<>;{}\\]/g, '')
    .trim()
    .slice(0, 60)
}
