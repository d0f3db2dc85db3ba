/** Keys that stand in a server's address or among its arguments. A text without any comes back unchanged. */

const hidden = '•••'
const secretFlag = /^--?[\w-]*(?:key|token|secret|passw(?:or)?d|pat(?!h))[\w-]*(?==|$)/i

export function maskArguments(args: readonly string[]): string[] {
  return args.map((argument, i) => {
    const before = args[i - 1] ?? ''
    if (secretFlag.test(before) && !before.includes('=')) return hidden
    const flag = secretFlag.exec(argument)?.[0]
    return flag && flag !== argument ? `${flag}=${hidden}` : maskUrlSecrets(argument)
  })
}

export function maskUrlSecrets(url: string): string {
  return url
    .replace(/(:\/\/[^\s/:@]*:)[^\s/]+(?=@)/, `$1${hidden}`)
    .replace(/([?&][^=&#]*(?:key|token|secret|auth|password)[^=&#]*=)[^&#]+/gi, `$1${hidden}`)
}
