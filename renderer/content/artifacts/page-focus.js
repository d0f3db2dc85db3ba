// Runs first in a page that a model wrote. Such a page may move the focus only while it has it. And the window hears of
// each press in it by a word that the page doesn't know: so it can tell the user from a page that calls focus(). Likewise of
// the first thing that is typed into it.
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
  const post = parent.postMessage.bind(parent)
  const tell = what => post(what, '%window%')
  let field
  const hearPress = event => {
    if (!event.isTrusted) return
    pressed = now()
    field = event.target.closest?.('input, textarea, select, [contenteditable], [tabindex]')
    tell(word)
  }
  // On a busy computer the window may hear of the press too late, and give back a page that has lost its field.
  const hearFocus = event => {
    if (event.target === window && now() - pressed < 1000 && document.activeElement === document.body) field?.focus()
  }
  let typed = false
  const hearTyping = event => {
    if (!event.isTrusted || typed) return
    typed = true
    tell(`${word} typed`)
  }
  // A page that shows itself once more would be told the word.
  if (parent !== window && parent === top) {
    addEventListener('pointerdown', hearPress, true)
    addEventListener('focus', hearFocus, true)
    addEventListener('input', hearTyping, true)
  }
  document.currentScript.remove() // with the word
}
