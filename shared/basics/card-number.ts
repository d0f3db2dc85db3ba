/** The digits of a bank card's number that stands in a text: it checks itself, and none begins with 0, 1 or 7. */
export function cardNumberIn(text: string): string | undefined {
  return numbersIn(text.normalize('NFKC'))
    .map(number => number.replace(/\D/g, ''))
    .find(number => /^[^017]/.test(number) && passesLuhn(number))
}

function numbersIn(text: string): string[] {
  // Dates and check digits stand beside a card's number, and seem to go on with it.
  const inGroups = text.match(/(?<!\d)\d{4}([ .–-]{0,3})(\d{4}\1\d{4}\1\d{4}|\d{6}\1\d{5})(?!\d)/g) ?? []
  const runs = text.match(/(?<![\d+])(?:\d[ -]?){12,18}\d(?!\d)/g) ?? []
  // The numbers of books and goods have 13 digits, too.
  return [...inGroups, ...runs.filter(run => run.startsWith('4') || run.replace(/\D/g, '').length > 13)]
}

function passesLuhn(number: string): boolean {
  const digits = [...number].reverse().map((digit, place) => Number(digit) * (place % 2 ? 2 : 1))
  return digits.reduce((sum, digit) => sum + (digit > 9 ? digit - 9 : digit), 0) % 10 === 0
}
