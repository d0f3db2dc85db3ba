import { escapeForPattern } from '../basics/values'

/** Keys that stand in a server's address or among its arguments. A text without any comes back unchanged. */

const hidden = '•••'
const secretName = String.raw`[\w-]*(?:key|token|secret|passw(?:or)?d|pat(?!h)|authorization|cookie)[\w-]*`
const secretFlag = new RegExp(`^--?${secretName}$`, 'i')
/** "--token=x", and what the server hands on: a variable, "API_KEY=x", or a header, "Authorization: Bearer x". */
const secretEntry = new RegExp(`^((?:--?[\\w-]+=)?-{0,2}${secretName}(?:=|: *)).+`, 'is')

export function maskArguments(args: readonly string[]): string[] {
  return args.map((argument, i) => {
    if (secretFlag.test(args[i - 1] ?? '')) return hidden
    return secretEntry.test(argument) ? argument.replace(secretEntry, `$1${hidden}`) : maskUrlSecrets(argument)
  })
}

export function maskUrlSecrets(url: string): string {
  return url
    .replace(/(:\/\/[^\s/:@]*:)[^\s/]+(?=@)/, `$1${hidden}`)
    .replace(/([?&][^=&#]*(?:key|token|secret|auth|password)[^=&#]*=)[^&#]+/gi, `$1${hidden}`)
}

/** The keys alone, as a server repeats them when it refuses one. */
export function secretsWithin(text: string): string[] {
  const [masked = ''] = maskArguments([text])
  const around = masked.split(hidden).map(escapeForPattern)
  return new RegExp(`^${around.join('(.+)')}$`, 's').exec(text)?.slice(1) ?? []
}
