// Who can be asked, in lines under each other.
import { speaks } from '../../../../shared/slides/names'
import { mailAddress } from './text'

/** "+44 1632 960 214" or an address. */
const isReached = (line: string) => mailAddress.test(line) || /\d[\d\s()/.-]{5,}\d/.test(line)

const nameIn = (line: string) => /^[^,·|–(]+/.exec(line.replaceAll('**', ''))?.[0].trim() ?? ''

/** The lines of each, if all that is said is who can be reached and how. */
export function peopleIn(text: string): string[][] | undefined {
  const isName = (line: string) => !isReached(line) && speaks(nameIn(line))
  const people: string[][] = []
  for (const line of text.split(/\r?\n/).filter(line => line.trim())) {
    const lines = people.at(-1)
    // Right below a name may be a place that looks like one.
    if (!lines || (isName(line) && lines.length > 1)) people.push([line])
    else lines.push(line)
  }
  const areReached = people.every(([name = '', ...others]) => isName(name) && others.some(isReached))
  return areReached ? people : undefined
}

export const withBoldName = ([first = '', ...others]: string[]) => [
  first.includes('**') ? first : first.replace(nameIn(first), name => `**${name}**`),
  ...others,
]

/** `over`: it stands above all of them. `more`: such as a street. */
export type ContactKind = 'over' | 'name' | 'office' | 'phone' | 'mail' | 'more'

/** What each line says of them, if they are named and can be reached. */
export function contactKinds(lines: string[]): ContactKind[] | undefined {
  const isNamed = (line: string, i: number) =>
    speaks(nameIn(line)) && !isReached(line) && lines.slice(i + 1, i + 4).some(isReached)
  const kinds: ContactKind[] = []
  for (const [i, line] of lines.entries()) {
    const isUnderName = kinds.at(-1) === 'name'
    // Below an office may be where that is, which can look like a name.
    const isUnderOffice = kinds.at(-1) === 'office'
    if (mailAddress.test(line)) kinds.push('mail')
    else if (isReached(line)) kinds.push('phone')
    else if (isUnderName) kinds.push('office')
    else if (!isUnderOffice && isNamed(line, i)) kinds.push('name')
    else kinds.push(kinds.includes('name') ? 'more' : 'over')
  }
  return kinds.includes('name') ? kinds : undefined
}
