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
