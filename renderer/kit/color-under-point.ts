type Color = [red: number, green: number, blue: number, alpha: number]

const clear: Color = [0, 0, 0, 0]
const parsed = new Map<string, Color>()

/** Any colour that CSS knows, as channels up to 255 and an alpha up to 1. */
export function parseCssColor(text: string): Color {
  const known = parsed.get(text)
  if (known) return known
  if (parsed.size > 200) parsed.clear()
  const color = readRgb(text) ?? readHex(text) ?? drawnColor(text)
  parsed.set(text, color)
  return color
}

function readRgb(text: string): Color | null {
  const number = String.raw`(\d*\.?\d+)`
  const pattern = `^rgba?\\(\\s*${number}[\\s,]+${number}[\\s,]+${number}\\s*(?:[,/]\\s*${number}(%?)\\s*)?\\)$`
  const match = new RegExp(pattern).exec(text)
  if (!match) return null
  const [, red, green, blue, alpha = '1', percent] = match
  return [Number(red), Number(green), Number(blue), Number(alpha) / (percent ? 100 : 1)]
}

function readHex(text: string): Color | null {
  if (!/^#[\da-f]{6}$/i.test(text)) return null
  const channel = (at: number) => Number.parseInt(text.slice(at, at + 2), 16)
  return [channel(1), channel(3), channel(5), 1]
}

let canvas: CanvasRenderingContext2D | null | undefined

/** What the browser makes of the text when it draws with it. */
function drawnColor(text: string): Color {
  if (text === '' || text === 'transparent') return clear
  canvas ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })
  if (!canvas) return clear
  canvas.clearRect(0, 0, 1, 1)
  canvas.fillStyle = '#000' // stays when the text is no colour
  canvas.fillStyle = text
  canvas.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0, alpha = 0] = canvas.getImageData(0, 0, 1, 1).data
  return [red, green, blue, alpha / 255]
}

/** The colour that the user sees at a point of the window, through everything that is partly transparent. */
export function backgroundUnderPoint(x: number, y: number, fallback: string): string {
  const layers: Color[] = []
  for (const element of elementsAt(x, y)) {
    const [red, green, blue, alpha] = parseCssColor(getComputedStyle(element).backgroundColor)
    const seen = alpha > 0.001 ? alpha * effectiveOpacity(element) : 0
    if (seen <= 0.001) continue
    layers.push([red, green, blue, seen])
    if (seen >= 0.995) break
  }
  const mixed = layers.reduceRight<Color>((below, layer) => {
    const mix = (channel: 0 | 1 | 2) => below[channel] * (1 - layer[3]) + layer[channel] * layer[3]
    return [mix(0), mix(1), mix(2), 1]
  }, parseCssColor(fallback))
  return hexColor(mixed)
}

/** Topmost first. A dialog's backdrop that is fading out lets the pointer through, and still dims the window. */
function elementsAt(x: number, y: number): Element[] {
  const hit = document.elementsFromPoint(x, y).filter(element => !element.closest('[data-window-buttons]'))
  const backdrops = [...document.querySelectorAll('body > .modal-root')].filter(backdrop => !hit.includes(backdrop))
  return [...backdrops.reverse(), ...hit]
}

function effectiveOpacity(element: Element): number {
  let opacity = 1
  for (let at: Element | null = element; at && at !== document.documentElement; at = at.parentElement) {
    opacity *= Number(getComputedStyle(at).opacity) || 0
    if (opacity <= 0.001) return 0
  }
  return opacity
}

export function hexColor([red, green, blue]: Color): string {
  return `#${[red, green, blue].map(channel => Math.round(channel).toString(16).padStart(2, '0')).join('')}`
}
