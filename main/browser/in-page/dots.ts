/** Runs in every frame while a picture of the page is taken: what only the page may know stands there in dots. */
import { cardNumbers, isSecret, rootsIn, writtenFields } from './secrets'

const property = '-webkit-text-security'

export function showDots(on: boolean): Promise<void> | undefined {
  const roots = rootsIn(document)
  if (!on) {
    for (const { style } of roots.flatMap(root => [...root.querySelectorAll<HTMLElement>(`[style*="${property}"]`)]))
      if (style.getPropertyPriority(property)) style.removeProperty(property)
    return undefined
  }
  const repeated = cardNumbers().flatMap(number => roots.flatMap(root => placesOf(number, root)))
  const readable = [...writtenFields().filter(isSecret), ...repeated].filter(
    one => getComputedStyle(one).getPropertyValue(property) === 'none',
  )
  for (const { style } of readable) style.setProperty(property, 'disc', 'important')
  return readable.length > 0 ? drawn() : undefined
}

/** The smallest boxes that hold all of a number, whose digits may stand in several. */
function placesOf(number: string, box: ParentNode): HTMLElement[] {
  const inner = [...box.children].filter(child => child.textContent?.replace(/\D/g, '').includes(number))
  if (inner.length > 0) return inner.flatMap(child => placesOf(number, child))
  return box instanceof HTMLElement ? [box] : []
}

/** A frame that isn't on the screen is not drawn. */
const drawn = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()))
    setTimeout(resolve, 200)
  })
