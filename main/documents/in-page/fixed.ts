import { elementBlocks } from './blocks'
import { colorOn, px, textLookOf } from './look'
import type { Frame } from './pieces'
import type { Block, Edge, Run } from './records'
import { onEveryPage, textBeside } from './text'

/** What style sheets fix to the window is printed on every page. */
export interface Fixed {
  /** From the edge of the room for text, which is negative in the margin. */
  distance: number
  blocks: Block[]
}

/** Reads it, and keeps it out of the text. `frame` is that of the text. */
export function takeFixed(frame: Frame): { marks: Run[] } & Record<Edge['kind'], Fixed> {
  const found = { marks: [] as Run[], header: { distance: 0, blocks: [] }, footer: { distance: 0, blocks: [] } }
  for (const element of withTextsBeside()) {
    const { position } = getComputedStyle(element)
    const { top, bottom, height } = element.getBoundingClientRect()
    const mark = /fixed|absolute/.test(position) && markOf(element)
    if (mark) found.marks.push(mark)
    else if (position !== 'fixed' || height > innerHeight / 3) continue
    else {
      const isHeader = top + bottom < innerHeight
      const fixed: Fixed = found[isHeader ? 'header' : 'footer']
      const distance = isHeader ? top : innerHeight - bottom
      fixed.distance = fixed.blocks.length > 0 ? Math.min(fixed.distance, distance) : distance
      fixed.blocks.push(...elementBlocks(element, frame))
    }
    onEveryPage.add(element)
  }
  return found
}

/** Also those that only a style sheet writes, as elements like all others. */
function* withTextsBeside(): Generator<HTMLElement> {
  for (const element of [document.body, ...document.body.querySelectorAll<HTMLElement>('*')]) {
    yield element
    for (const where of ['::before', '::after'] as const) {
      const style = getComputedStyle(element, where)
      const text = /fixed|absolute/.test(style.position) && textBeside(element, where)
      if (!text) continue
      const written = document.createElement('span')
      for (const name of style) written.style.setProperty(name, style.getPropertyValue(name))
      written.textContent = text
      yield element.appendChild(written)
      if (!onEveryPage.has(written)) written.remove()
    }
  }
}

/** A word like "DRAFT", large and pale behind the text. */
function markOf(element: HTMLElement): Run | undefined {
  const { color, opacity, transform, rotate, font, fontSize } = getComputedStyle(element)
  const text = element.textContent.trim()
  if (!text || text.length > 40 || element.querySelector('img, svg, table') || px(fontSize) < 30) return undefined
  const { a, b } = new DOMMatrix(transform)
  const turned = Math.round((Math.atan2(b, a) / Math.PI) * 180 + px(rotate))
  const shown = colorOn('ffffff', `color-mix(in srgb, ${color} ${Number(opacity) * 100}%, transparent)`)
  const isPale = (shown.match(/../g) ?? []).every(channel => Number.parseInt(channel, 16) > 0x80)
  if (turned === 0 || !isPale || shown === 'ffffff') return undefined
  const context = document.createElement('canvas').getContext('2d')
  if (context) context.font = font
  const mark = { width: context?.measureText(text).width ?? 0, height: px(fontSize) * 1.2, turned }
  return { text, look: { ...textLookOf(element, element, 'ffffff'), color: shown }, mark }
}
