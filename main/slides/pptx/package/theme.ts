/*
 * Writes a deck's theme and the colour map that says which scheme colours serve as page and words.
 * The scheme comes from schemeOf, which swaps the first two colours for a dark page. colorMap must
 * be told of the same dark page, as the two swaps only work together.
 */
import { el, namespaces, wrap } from '../../../../shared/office/write-xml'
import type { FontTriple } from '../../../../shared/slides/fonts'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { color, schemeFill, typefaces } from '../slide/paint'

/** The colours and typefaces that a presentation program offers to whoever edits the deck. */
export function writeTheme(theme: DeckTheme, name = 'Tavrin'): string {
  const font = (role: string, faces: FontTriple) => wrap(role, typefaces(faces))
  // phClr stands for the colour that a shape passes when it refers to a style. The format scheme
  // needs at least three entries in every list, hence the repeats.
  const fill = schemeFill('phClr')
  const elements = wrap(
    'a:themeElements',
    el('a:clrScheme', { name }, ...schemeOf(theme).map(([role, value]) => wrap(`a:${role}`, color(value)))),
    el('a:fontScheme', { name }, font('a:majorFont', theme.head), font('a:minorFont', theme.body)),
    el(
      'a:fmtScheme',
      { name },
      wrap('a:fillStyleLst', fill.repeat(3)),
      wrap('a:lnStyleLst', ...[6350, 12700, 19050].map(w => el('a:ln', { w }, fill))),
      wrap('a:effectStyleLst', '<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)),
      wrap('a:bgFillStyleLst', fill.repeat(3)),
    ),
  )
  return el('a:theme', { 'xmlns:a': namespaces.a, name }, elements, '<a:objectDefaults/><a:extraClrSchemeLst/>')
}

const accents = [1, 2, 3, 4, 5, 6].map(n => `accent${n}`)

function schemeOf(theme: DeckTheme): [role: string, color: string][] {
  // On a dark page dk1 is bg, and colorMap(true) maps bg1 to dk1, so the page still gets bg.
  const [dk1, lt1] = hasDarkPage(theme) ? [theme.bg, theme.text] : [theme.text, theme.bg]
  // The schema fixes this order. With four series colours, accent5 and accent6 become muted.
  return [
    ...Object.entries({ dk1, lt1, dk2: theme.accent, lt2: theme.surface }),
    ...accents.map((role, i): [string, string] => [role, theme.series[i] ?? theme.muted]),
    ...Object.entries({ hlink: theme.accent, folHlink: theme.muted }),
  ]
}

/**
 * The name decides, not the brightness of bg, so another dark theme has to be added here.
 */
export function hasDarkPage(theme: DeckTheme): boolean {
  return theme.name === 'ink'
}

/** Says which colours of the scheme are page and words. Unturned on a dark page, new words would be invisible. */
export function colorMap(dark = false): string {
  const same = Object.fromEntries([...accents, 'hlink', 'folHlink'].map(role => [role, role]))
  return el('p:clrMap', { bg1: dark ? 'dk1' : 'lt1', tx1: dark ? 'lt1' : 'dk1', bg2: 'lt2', tx2: 'dk2', ...same })
}
