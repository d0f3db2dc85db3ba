/** "A" is 0. */
export function columnOf(letters: string): number {
  // Letters count from 1 here: "AA" is 26 + 1 - 1 = 26.
  return [...letters.toUpperCase()].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  // No letter means zero, hence the - 1: 26 gives "A" + "A".
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}
