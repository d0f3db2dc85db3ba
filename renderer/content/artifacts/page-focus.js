// Runs first in a page that a model wrote. Such a page may move the focus only while it has it. And the window hears of
// each press in it by a word that the page doesn't know: so it can tell the user from a page that calls focus().
{
  const word = '%word%'
  const pressMs = 100
  const { hasFocus } = Document.prototype
  const { apply } = Reflect // the functions' own may be the page's by then
  const now = performance.now.bind(performance)
  let pressed = -pressMs
  for (const owner of [HTMLElement.prototype, SVGElement.prototype, MathMLElement.prototype, window]) {
    const { focus } = owner
    owner.focus = function (...options) {
      if (apply(hasFocus, document, []) || now() - pressed < pressMs) apply(focus, this, options)
    }
  }
  const tell = parent.postMessage.bind(parent)
  let field
  const hearPress = event => {
    if (!event.isTrusted) return
    pressed = now()
    field = event.target.closest?.('input, textarea, select, [contenteditable], [tabindex]')
    tell(word, '%window%')
  }
  // On a busy computer the window may hear of the press too late, and give back a page that has lost its field.
  const hearFocus = event => {
    if (event.target === window && now() - pressed < 1000 && document.activeElement === document.body) field?.focus()
  }
  // A page that shows itself once more would be told the word.
  if (parent !== window && parent === top) {
    addEventListener('pointerdown', hearPress, true)
    addEventListener('focus', hearFocus, true)
  }
  document.currentScript.remove() // with the word
}
