/** "1.7.0", "1.7.0-beta.2". A version becomes part of a file's name. */
export const isVersion = (text: string) => /^\d+(\.\d+)*(-[A-Za-z\d.-]+)?$/.test(text) && text.length <= 64

export const withoutV = (version: string) => version.trim().replace(/^v/i, '')

/** 1 when the first is newer, -1 when it is older. */
export function compareVersions(a: string, b: string): number {
  const [first, second] = [partsOf(a), partsOf(b)]
  // A number that one side lacks counts as 0, so "1.6" equals "1.6.0". 1.7.0 against 1.6.27 is
  // settled at the second place, by 7 - 6.
  for (let i = 0; i < Math.max(first.numbers.length, second.numbers.length); i++) {
    const difference = (first.numbers[i] ?? 0) - (second.numbers[i] ?? 0)
    if (difference !== 0) return Math.sign(difference)
  }
  if (first.tag === second.tag) return 0
  // With equal numbers the tagged version is the older one: 1.7.0-beta comes before 1.7.0.
  if (!first.tag || !second.tag) return first.tag ? -1 : 1
  // Numeric order puts beta10 after beta9, which plain text order would not.
  return Math.sign(first.tag.localeCompare(second.tag, 'en', { numeric: true }))
}

export const isNewer = (version: string, than: string) => compareVersions(version, than) > 0

function partsOf(version: string) {
  const [numbers = '', tag = ''] = withoutV(version).split('-')
  return { numbers: numbers.split('.').map(piece => Number(piece) || 0), tag }
}
