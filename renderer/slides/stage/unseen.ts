/** What is found in the markup as the browser lays it out, at the top left and out of sight. */
export function whileUnseen<Found>(markup: string, find: (holder: Element) => Found): Found {
  const holder = document.createElement('div')
  holder.style.cssText = 'position:absolute;left:0;top:0;visibility:hidden'
  holder.innerHTML = markup
  document.body.append(holder)
  const found = find(holder)
  holder.remove()
  return found
}
