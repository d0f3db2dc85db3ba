/**
 * Whether the cells of a table column are figures, with their signs, units or per cents. A dash stands for a missing
 * one; an empty cell may be one that is still being written.
 */
export function areNumbers(cells: string[]): boolean {
  const texts = cells.map(cell => cell.replace(/\*\*|[$`]/g, '').trim())
  return texts.some(text => figure.test(text)) && texts.every(text => figure.test(text) || /^[-–—]?$/.test(text))
}

const figure =
  /^[≈~<>≤≥±+−-]?\s?[¥€£]?\d[\d,. ]*(?:(?:\\times|×)\s?10\^?\{?[−-]?\d+\}?)?\s?(?:[a-z%‰°/·²³µμ]{0,5}|\p{Script=Han}{1,2})$/iu
