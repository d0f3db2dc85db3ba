import { petStageHeight } from './PetLayers'

/** Room above the duck's head. */
const headroom = 4
/** The distance to what stands beside the strip. */
const distance = 16

/**
 * How wide the strip on the composer's edge can be: a third of it, and never over what stands above, such as a greeting.
 */
export function roomForPet(stage: HTMLElement, composer: HTMLElement, petWidth: number): number {
  const box = composer.getBoundingClientRect()
  const right = box.right - Number.parseFloat(getComputedStyle(stage).right)
  const third = right - (box.width / 3 + petWidth)
  const neighbours = thingsAbove(composer)
    .map(thing => thing.getBoundingClientRect())
    .filter(({ width, height }) => width >= 2 && height >= 2)
    .filter(({ top, bottom }) => bottom > box.top - petStageHeight - headroom && top < box.top)
  const left = Math.max(third, ...neighbours.map(neighbour => neighbour.right + distance))
  return Math.max(0, Math.round(right - left))
}

/** The thread passes behind the duck; a start page doesn't. */
function thingsAbove(composer: HTMLElement): Element[] {
  const page = composer.closest('.dock')?.previousElementSibling
  return page && !page.matches('.thread-wrap') ? [...page.children] : []
}

/** At its end the thread leaves room for the pet. Scrolled up, it would have its text behind it. */
export function isOverText(composer: HTMLElement): boolean {
  const column = composer.closest('.dock')?.previousElementSibling?.querySelector('.thread-inner')
  if (!column) return false
  const end = column.getBoundingClientRect().bottom - Number.parseFloat(getComputedStyle(column).paddingBottom)
  return end > composer.getBoundingClientRect().top - petStageHeight
}

/** Files or waiting words stand above the text. */
export function isFieldPushedDown(composer: HTMLElement): boolean {
  const field = composer.querySelector('.composer-field')
  if (!field) return false
  const padding = Number.parseFloat(getComputedStyle(composer).paddingTop)
  return field.getBoundingClientRect().top - composer.getBoundingClientRect().top - padding > 6
}
