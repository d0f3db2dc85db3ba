/**
 * Derives a second colour from an accent by going from RGB to hue, saturation and lightness,
 * shifting those, and going back. Channels run from 0 to 255 outside and from 0 to 1 in between.
 */
export type Rgb = [red: number, green: number, blue: number]

/** The colour that the accent shines into: a little further round the wheel, lighter and fuller. */
export function glowColor(color: Rgb): Rgb {
  const { hue, saturation, lightness } = hslOf(color)
  return rgbOf({
    hue: (hue - 38 + 360) % 360,
    saturation: Math.min(1, saturation * 1.05 + 0.08),
    lightness: Math.min(0.78, lightness + 0.12),
  })
}

interface Hsl {
  hue: number
  saturation: number
  lightness: number
}

function hslOf(color: Rgb): Hsl {
  const [red, green, blue] = color.map(channel => channel / 255) as Rgb
  const most = Math.max(red, green, blue)
  const chroma = most - Math.min(red, green, blue)
  const lightness = most - chroma / 2
  // Greys, black and white included, end here, as both divisions below would be by 0.
  if (chroma === 0) return { hue: 0, saturation: 0, lightness }
  const sixth =
    most === red ? (green - blue) / chroma : most === green ? (blue - red) / chroma + 2 : (red - green) / chroma + 4
  return { hue: (sixth * 60 + 360) % 360, saturation: chroma / (1 - Math.abs(2 * lightness - 1)), lightness }
}

function rgbOf({ hue, saturation, lightness }: Hsl): Rgb {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (shift: number) => {
    // Hue counted in twelfths of the circle; the three shifts give red, green and blue from one
    // formula.
    const sixth = (shift + hue / 30) % 12
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(sixth - 3, 9 - sixth, 1))))
  }
  return [channel(0), channel(8), channel(4)]
}
