import { lookUp } from '../../../../shared/basics/look-up'
import { namedColors } from '../../../../shared/basics/named-colors'
import { channelsOf, colorOfChannels, isHexColor, rgbToHsl } from '../../../../shared/slides/colors'
import { attribute, children, type Node, share, whole } from '../nodes'

/** "#RRGGBB" and its opacity. */
export interface ResolvedColor {
  c: string
  a: number
}

export interface TemplatePalette {
  /** The theme's colours: dk1, lt1, accent1 … */
  scheme: Record<string, string>
  /** Which of them the master takes for bg1, tx1 … */
  map: Record<string, string>
}

type Channels = [number, number, number]

/** As on web pages, but for "dkBlue" and "ltGray". */
function namedColor(name = ''): string {
  const whole = name.toLowerCase().replace(/^dk/, 'dark').replace(/^lt/, 'light')
  return lookUp(namedColors, whole) ?? '#000000'
}

export function schemeColor({ scheme, map }: TemplatePalette, name: string | undefined): string | undefined {
  return lookUp(scheme, lookUp(map, name) ?? name)
}

type BaseColor = (node: Element, val: string | undefined, palette: TemplatePalette) => string | undefined

const baseColors: Record<string, BaseColor> = {
  srgbClr: (_, val) => `#${val}`,
  sysClr: (node, val) => `#${attribute(node, 'lastClr') ?? (val === 'window' ? 'FFFFFF' : '000000')}`,
  prstClr: (_, val) => namedColor(val),
  scrgbClr: node => colorOfChannels(['r', 'g', 'b'].map(name => share(node, name) * 255)),
  hslClr: node =>
    colorOfChannels(hslToRgb((whole(node, 'hue') ?? 0) / 21_600_000, share(node, 'sat'), share(node, 'lum'))),
  schemeClr: (_, val, palette) => schemeColor(palette, val),
}

const unit = (value: number) => Math.min(1, Math.max(0, value))

function inHsl(rgb: Channels, change: (saturation: number, lightness: number) => [number, number]): Channels {
  const [hue, ...rest] = rgbToHsl(...rgb)
  const [saturation, lightness] = change(...rest)
  return hslToRgb(hue, unit(saturation), unit(lightness))
}

const gamma = 2.3

const modifiers: Record<string, (rgb: Channels, by: number) => Channels> = {
  lumMod: (rgb, by) => inHsl(rgb, (s, l) => [s, l * by]),
  lumOff: (rgb, by) => inHsl(rgb, (s, l) => [s, l + by]),
  satMod: (rgb, by) => inHsl(rgb, (s, l) => [s * by, l]),
  // A tint adds light, and the channels aren't in proportion to that.
  tint: (rgb, by) => rgb.map(value => 255 * (by * (value / 255) ** gamma + 1 - by) ** (1 / gamma)) as Channels,
  shade: (rgb, by) => rgb.map(value => value * by) as Channels,
}

/** `given`: what "phClr" stands for in a style of the theme. */
export function resolveColor(node: Node, palette: TemplatePalette, given?: ResolvedColor): ResolvedColor | undefined {
  if (!node) return undefined
  const val = attribute(node, 'val')
  const base = val === 'phClr' ? given : { c: lookUp(baseColors, node.localName)?.(node, val, palette), a: 1 }
  if (!isHexColor(base?.c)) return undefined
  let [rgb, opacity] = [channelsOf(base.c), base.a]
  for (const modifier of children(node)) {
    const by = share(modifier, 'val')
    if (modifier.localName === 'alpha') opacity = by
    else if (modifier.localName === 'alphaMod') opacity *= by
    else rgb = lookUp(modifiers, modifier.localName)?.(rgb, by) ?? rgb
  }
  return { c: colorOfChannels(rgb), a: unit(opacity) }
}

/** The colour inside a fill, a stop of a gradient or a reference to a style. */
export function colorChild(node: Node, palette: TemplatePalette, given?: ResolvedColor): ResolvedColor | undefined {
  const color = children(node).find(({ localName }) => localName.endsWith('Clr'))
  return resolveColor(color, palette, given)
}

function hslToRgb(hue: number, saturation: number, lightness: number): Channels {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const twelfths = (offset + hue * 12) % 12
    return 255 * (lightness - reach * Math.max(-1, Math.min(twelfths - 3, 9 - twelfths, 1)))
  }
  return [channel(0), channel(8), channel(4)]
}
