import type { Box } from '../../../../shared/slides/elements'
import type { TemplateFaces } from '../../../../shared/slides/template-frames'
import { attribute, child, children, type Node, readOnce, rootOf } from '../nodes'
import { colorChild, type TemplatePalette } from './colors'
import type { TemplateFill } from './fills'

export interface TemplateTheme {
  scheme: TemplatePalette['scheme']
  /** The typefaces for headings, and for all other words. */
  major: TemplateFaces
  minor: TemplateFaces
  /** The styles that shapes and backgrounds refer to by number. */
  fills: Element[]
  bgFills: Element[]
  lines: Element[]
}

/** What the shapes of one master, layout or slide are read with. */
export interface PartContext {
  pal: TemplatePalette
  theme: TemplateTheme
  /** Paths by relationship id. */
  rels: Record<string, string>
  /** Data URLs of the template's pictures, by their paths. */
  media: Record<string, string>
  page: Box
  /** Points of our page to an EMU of the template's. */
  k: number
  /** The master's titleStyle, bodyStyle and otherStyle. */
  textStyles: Node
  /** How the page is filled: some shapes show that through all that lies beneath them. */
  ground?: TemplateFill
  /** Inside a group: the fill that its shapes may share. */
  groupFill?: Node
}

export const readTheme = readOnce(({ theme }: { theme: string }): TemplateTheme => {
  const elements = child(rootOf(theme), 'themeElements')
  const styles = (list: string) => children(child(elements, 'fmtScheme', list))
  return {
    scheme: schemeIn(child(elements, 'clrScheme')),
    major: facesOf(child(elements, 'fontScheme', 'majorFont')),
    minor: facesOf(child(elements, 'fontScheme', 'minorFont')),
    fills: styles('fillStyleLst'),
    bgFills: styles('bgFillStyleLst'),
    lines: styles('lnStyleLst'),
  }
})

function schemeIn(colors: Node): Record<string, string> {
  const named = children(colors).flatMap(role => {
    const color = colorChild(role, { scheme: {}, map: {} })
    return color ? [[role.localName, color.c]] : []
  })
  return Object.fromEntries(named)
}

function facesOf(font: Node): TemplateFaces {
  const named = (role: string) => {
    const typeface = attribute(child(font, role), 'typeface')
    // LibreOffice names these for every script, though they have no letters for most.
    return role === 'latin' || !/^(dejavu|liberation)/i.test(typeface ?? '') ? typeface : undefined
  }
  const ofScript = (script: string) => children(font, 'font').find(face => attribute(face, 'script') === script)
  const eastAsian = (script: string) => named('ea') ?? attribute(ofScript(script), 'typeface')
  return {
    latin: named('latin'),
    ea: eastAsian('Hans'),
    jpan: eastAsian('Jpan'),
    hang: eastAsian('Hang'),
    cs: named('cs'),
  }
}
