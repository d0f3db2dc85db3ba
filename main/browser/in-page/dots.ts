/** Runs in every frame while a picture of the page is taken: what only the page may know stands there in dots. */
import { isSecret } from './elements'

const property = '-webkit-text-security'
const fields = 'input, textarea, [contenteditable]'

export function showDots(on: boolean): Promise<void> | undefined {
  let hasChanged = false
  for (const field of fieldsIn(document)) {
    const { style } = field
    if (on && getComputedStyle(field).getPropertyValue(property) === 'none' && isSecret(field)) {
      style.setProperty(property, 'disc', 'important')
      hasChanged = true
    }
    if (!on && style.getPropertyPriority(property)) style.removeProperty(property)
  }
  return hasChanged ? drawn() : undefined
}

/** Also those in components. */
function* fieldsIn(root: Document | ShadowRoot): Generator<HTMLElement> {
  yield* root.querySelectorAll<HTMLElement>(fields)
  for (const { shadowRoot } of root.querySelectorAll('*')) if (shadowRoot) yield* fieldsIn(shadowRoot)
}

/** A frame that isn't on the screen is not drawn. */
const drawn = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()))
    setTimeout(resolve, 200)
  })
