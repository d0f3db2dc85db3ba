/** They go, and what stood in them stays. */
const unwrapped =
  'iframe, frame, frameset, object, embed, link, meta, base, form, input, button, textarea, select, audio, canvas, template, noscript'

const addressAttributes = ['src', 'href', 'xlink:href']
const foreignAddress = /^\s*(https?:|\/\/|javascript:)/i
const foreignUrl = /url\(\s*["']?\s*(?:https?:|\/\/)[^)]*\)/gi

/**
 * A model's page without what would run, or be fetched from elsewhere. The frame's sandbox and the window's content
 * policy forbid both as well; this keeps the page from waiting for them and from showing their controls.
 */
export function sanitizeSlideHtml(html: string): { style: string; body: string } {
  const page = new DOMParser().parseFromString(`<!doctype html>${html}`, 'text/html')
  const style = [...page.querySelectorAll('style')].map(sheet => sheet.textContent).join('\n')
  for (const element of page.querySelectorAll('style, script')) element.remove()
  for (const element of page.querySelectorAll(unwrapped)) element.replaceWith(...element.childNodes)
  for (const attribute of [...page.querySelectorAll('*')].flatMap(element => [...element.attributes])) {
    const { name, value } = attribute
    if (name.startsWith('on')) attribute.ownerElement?.removeAttributeNode(attribute)
    else if (name === 'style') attribute.value = value.replace(foreignUrl, 'none')
    else if (addressAttributes.includes(name) && foreignAddress.test(value)) attribute.value = ''
  }
  // The address of an imported font has semicolons of its own.
  const ownStyle = style.replace(/@import(?:"[^"]*"|'[^']*'|\([^)]*\)|[^;"'(])*;?/gi, '').replace(foreignUrl, 'none')
  return { style: ownStyle, body: page.body?.outerHTML ?? '' }
}
