const known = new Map<string, number>()

/** From one line to the next where nobody has set it: a share of the size, which each typeface has for itself. */
export function naturalPitch(family: string, words: string): number {
  const sample = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(words) ? '国語' : 'Hg'
  const key = `${sample} ${family}`
  const found = known.get(key)
  if (found) return found
  const line = document.createElement('div')
  line.style.cssText = 'position:absolute;visibility:hidden;white-space:nowrap;font-size:100px;line-height:normal'
  line.style.fontFamily = family
  line.textContent = sample
  document.body.append(line)
  const pitch = line.getBoundingClientRect().height / 100 || 1.2
  line.remove()
  known.set(key, pitch)
  return pitch
}
