import { type FontTriple, hasChinese, monoFont, resolveFont, standIns } from '../../../../shared/slides/fonts'

const generic =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-(sans-serif|serif|monospace)|-apple-system|blinkmacsystemfont)$/i
const eastAsian =
  /yahei|simhei|simsun|songti|heiti|kaiti|fangsong|dengxian|pingfang|hiragino|noto (sans|serif) (cjk|sc)|source han|wenquanyi|stzhongsong|stsong|microsoft jhenghei/i

const usualSans =
  /^(segoe ui|arial|helvetica( neue)?|inter|roboto|calibri|open sans|microsoft yahei|微软雅黑|pingfang sc|noto sans( sc)?)$/i

/** What web pages begin with by habit: it says no more than that any face without serifs will do. */
export function isAnySans(families: string): boolean {
  const [first = '', ...others] = namesIn(families)
  return (usualSans.test(first) || /system/i.test(first)) && others.includes('sans-serif')
}

const namesIn = (families: string) => families.split(',').flatMap(name => name.trim().replace(/^["']|["']$/g, '') || [])

/** The faces that PowerPoint should use for a list of font families. */
export function resolveCssFont(families: string, base: FontTriple, cache: Map<string, FontTriple>): FontTriple {
  const font = cache.get(families) ?? fontOf(families, base)
  cache.set(families, font)
  return font
}

function fontOf(families: string, base: FontTriple): FontTriple {
  const names = namesIn(families)
  const faces = names.filter(name => !generic.test(name))
  const isEastAsian = (name: string) => hasChinese(name) || eastAsian.test(name)
  const first = faces.find(name => !isEastAsian(name))
  const css = [
    // The file names only the first: what takes its room comes before the others.
    ...faces.flatMap(name => [
      `'${name.replaceAll("'", '')}'`,
      ...(name === first ? standIns(first, names.includes('serif') || undefined) : []),
    ]),
    ...names.filter(name => generic.test(name)),
    base.css,
  ].join(', ')
  const [latin, ea] = [first, faces.find(isEastAsian)].map(name => name && resolveFont(name, base))
  if (!latin && /monospace/i.test(families)) return { latin: monoFont.latin, ea: base.ea, css }
  if (faces.length === 0) return base
  return { latin: (latin || ea || base).latin, ea: (ea || latin || base).ea, css }
}
