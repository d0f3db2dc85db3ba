/** Whether a whole name fits a pattern in which `*` stands for anything and `?` for one character. */
export function fitsPattern(name: string, pattern: string): boolean {
  const [letters, signs] = [[...name], [...pattern]]
  let [i, j] = [0, 0]
  /** Where to go on when it does not fit: the last `*` then takes one letter more. */
  let star = { i: 0, j: -1 }
  while (i < letters.length) {
    if (signs[j] === '*') {
      star = { i, j }
      j++
    } else if (signs[j] === '?' || signs[j] === letters[i]) {
      i++
      j++
    } else if (star.j < 0) return false
    else {
      i = ++star.i
      j = star.j + 1
    }
  }
  return signs.slice(j).every(sign => sign === '*')
}
