/** Where a character of the field stands, seen from the field's upper left corner. */
export function caretCoordinates(field: HTMLTextAreaElement, index: number): { x: number; y: number } {
  const mirror = document.createElement('div')
  const rest = document.createElement('span')
  mirror.className = 'composer-text' // the same face and width, so the lines break alike
  mirror.textContent = field.value.slice(0, index)
  rest.textContent = field.value.slice(index, index + 100) || '.' // its first word decides on which line it stands
  mirror.append(rest)
  field.after(mirror)
  const { offsetLeft: x, offsetTop: y } = rest
  mirror.remove()
  return { x, y: y - field.scrollTop }
}
