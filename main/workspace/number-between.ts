/** A number that the model gave, as a whole one and within its limits. What is missing or no number counts as `usual`. */
export function numberBetween(value: unknown, usual: number, least: number, most: number): number {
  const number = value == null || value === '' ? Number.NaN : Number(value)
  return Math.min(most, Math.max(least, Number.isNaN(number) ? usual : Math.round(number)))
}
