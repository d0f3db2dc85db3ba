const signs = ['一二三四五六七八九', '①②③④⑤⑥⑦⑧⑨', '壹贰叁肆伍陆柒捌玖', 'ABCDEFGHI', 'abcdefghi']

const ways: ((i: number) => string)[] = [
  i => `${i + 1}`,
  i => `${i + 1}`.padStart(2, '0'),
  ...signs.map(line => (i: number) => line[i] ?? `${i + 1}`),
]

/** How these texts count what they stand before, each with nothing but its number. */
export function countingOf(texts: string[]): ((i: number) => string) | undefined {
  return texts.length > 1 ? ways.find(numberOf => texts.every((text, i) => text === numberOf(i))) : undefined
}

/** Where each of these stands among them by its number, in whatever order they come. */
export function countedPlaces(texts: string[]): number[] | undefined {
  return ways
    .map(numberOf => texts.map(text => texts.findIndex((_, i) => numberOf(i) === text)))
    .find(places => texts.length > 1 && !places.includes(-1) && new Set(places).size === texts.length)
}
