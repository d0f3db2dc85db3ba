/** One pattern for many alternatives, in capitals or not. */
export function anyOf(...patterns: (RegExp | string)[]): RegExp {
  return new RegExp(patterns.map(pattern => (typeof pattern === 'string' ? pattern : pattern.source)).join('|'), 'i')
}

/** Any of these words, parted by commas, as a whole and also in the plural. Chinese has no gaps between its words. */
export function anyWord(list: string): RegExp {
  const words = list.split(', ')
  const chinese = words.filter(word => /\p{Script=Han}/u.test(word))
  const others = words.filter(word => !chinese.includes(word))
  return new RegExp([...chinese, `\\b(?:${others.join('|')})s?\\b`].join('|'), 'i')
}
