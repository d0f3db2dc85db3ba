/** Colours for the user's bubbles; null is the theme's own. */
export const bubbleColors = [
  { id: 'default', name: '默认', color: null },
  { id: 'sky', name: '天蓝', color: '#d6e6fb' },
  { id: 'mint', name: '薄荷', color: '#d5efe0' },
  { id: 'peach', name: '蜜桃', color: '#fbdccb' },
  { id: 'lavender', name: '薰衣草', color: '#e6defa' },
  { id: 'clay', name: '陶土', color: '#c4633f' },
  { id: 'blue', name: '经典蓝', color: '#2f6fe4' },
  { id: 'ink', name: '墨黑', color: '#2b2a27' },
] as const

/** Background and text for a bubble of any colour, also one that the user picked freely. */
export function bubbleColorPair(color: string, dark: boolean): { bg: string; fg: string } {
  const luminance = relativeLuminance(color)
  // Pale colours would glare on a dark page. They keep their hue: mixed with the page they would all be one grey.
  if (dark && luminance > 0.55) return { bg: `oklch(from ${color} 0.39 min(c * 1.5, 0.07) h)`, fg: '#eceae3' }
  return { bg: color, fg: luminance > 0.42 ? '#1f1e1b' : '#ffffff' }
}

/** From 0 for black to 1 for white; a text that is no colour of six digits counts as the middle. */
export function relativeLuminance(color: string): number {
  const digits = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color.trim())
  if (!digits) return 0.5
  const [red = 0, green = 0, blue = 0] = digits.slice(1).map(hex => {
    const share = Number.parseInt(hex, 16) / 255
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
