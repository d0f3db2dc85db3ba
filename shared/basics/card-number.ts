/** Whether the number of a bank card stands in a text: it checks itself. */
export function holdsCardNumber(text: string): boolean {
  return cardNumbersIn(text.normalize('NFKC')).some(passesLuhn)
}

function cardNumbersIn(text: string): string[] {
  const runs = text.match(/(?<![\d+])(?:\d[ -]?){12,18}\d(?!\d)/g) ?? []
  // Dates and check digits stand beside a card's number, and seem to go on with it.
  const inGroups = text.match(/(?<!\d)\d{4}([ -]?)(\d{4}\1\d{4}\1\d{4}|\d{6}\1\d{5})(?!\d)/g) ?? []
  // The numbers of books and goods have 13 digits, too.
  return [...runs.filter(run => run.startsWith('4') || run.replace(/\D/g, '').length > 13), ...inGroups]
}

function passesLuhn(number: string): boolean {
  const digits = [...number.replace(/\D/g, '')].reverse().map((digit, place) => Number(digit) * (place % 2 ? 2 : 1))
  return digits.reduce((sum, digit) => sum + (digit > 9 ? digit - 9 : digit), 0) % 10 === 0
}
