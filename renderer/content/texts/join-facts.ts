/** Facts on one line; those that are missing are left out. */
export function joinFacts(...facts: (string | number | false | null | undefined)[]): string {
  return facts.filter(Boolean).join(' · ')
}
