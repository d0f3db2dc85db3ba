const alphabet = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789'

/** A random name of letters and digits, safe in file names and addresses. */
export function randomId(length = 20): string {
  const bytes = crypto.getRandomValues(new Uint8Array(length))
  return Array.from(bytes, byte => alphabet.charAt(byte % alphabet.length)).join('')
}

/** A random name without capitals, for ids that models repeat and for disks that don't tell letter case apart. */
export function lowerCaseId(length: number): string {
  return randomId(length).toLowerCase()
}
