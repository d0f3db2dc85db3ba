// A drawing is a picture: in which colour its labels are, and on what, shows in nothing but its pixels.
import { colorOfChannels, contrast } from '../../../shared/slides/colors'
import type { DrawElement } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { diagramId } from '../drawings/mermaid'
import { repairSvg, svgDataUrl, svgSize } from '../drawings/svg'
import { newCanvas } from '../pictures/canvas'
import { forLargeWords } from './colors-on'

/**
 * Pixels to a point. In a few, thin letters may have none in their full colour, and seem paler than they are. Many take long,
 * and are left for those that do.
 */
const scales = [1, 3]

const mostLabels = 30

/** The words of a drawing that can hardly be read. `ground`: the colour that lies under it. */
export async function paleLabels(
  { kind, code, w, h }: DrawElement,
  ground: string,
  theme: DeckTheme,
): Promise<string[]> {
  const size = svgSize(code)
  if (kind !== 'svg' || !size || code.includes(diagramId)) return []
  const drawing = new DOMParser().parseFromString(repairSvg(code.trim()), 'image/svg+xml').documentElement
  const labels = [...drawing.querySelectorAll('text')]
    .slice(0, mostLabels)
    .filter(({ textContent }) => textContent.trim())
  const pixelsWith = async (scale: number, label?: Element) => {
    const share = scale * Math.min(w / size.w, h / size.h)
    for (const one of labels) one.setAttribute('display', one === label ? 'inline' : 'none')
    const pen = newCanvas({ w: share * size.w, h: share * size.h }, ground)
    const picture = new Image()
    picture.src = svgDataUrl(new XMLSerializer().serializeToString(drawing), theme)
    const isRead = await picture.decode().then(
      () => true,
      () => false,
    )
    if (isRead) pen.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height)
    return pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data
  }
  let pale = labels
  for (const scale of scales) {
    if (pale.length === 0) return []
    const bare = await pixelsWith(scale)
    const paler: SVGTextElement[] = []
    for (const label of pale) {
      const seen = clearestIn(await pixelsWith(scale, label), bare) ?? Infinity
      if (seen < forLargeWords) paler.push(label)
    }
    pale = paler
  }
  return pale.map(({ textContent }) => textContent.trim().replace(/\s+/g, ' '))
}

/** The contrast of what was added, by its clearest tenth: the rest may be the soft edges of letters. */
function clearestIn(pixels: Uint8ClampedArray, bare: Uint8ClampedArray): number | undefined {
  const known = new Map<string, number>()
  const colorAt = (data: Uint8ClampedArray, i: number) =>
    colorOfChannels([data[i] ?? 0, data[i + 1] ?? 0, data[i + 2] ?? 0])
  const contrasts: number[] = []
  for (let i = 0; i < pixels.length; i += 4) {
    if (pixels[i] === bare[i] && pixels[i + 1] === bare[i + 1] && pixels[i + 2] === bare[i + 2]) continue
    const [color, under] = [colorAt(pixels, i), colorAt(bare, i)]
    const pair = color + under
    const seen = known.get(pair) ?? contrast(color, under)
    known.set(pair, seen)
    contrasts.push(seen)
  }
  return contrasts.sort((a, b) => b - a)[Math.floor(contrasts.length / 10)]
}
