/** Models write the wide brackets, quotes and spaces of Chinese names narrow. */
export const plainName = (name: string) =>
  name
    .normalize('NFKC')
    .replace(/[“”]/g, '"')
    .replace(/[‘’]/g, "'")
    .replace(/\p{Cf}/gu, '')

/** The newest of this name, or else the newest that a model may call so. */
export function lastNamed<File extends { name: string }>(files: readonly File[], name: string): File | undefined {
  const plain = plainName(name)
  return files.findLast(file => file.name === name) ?? files.findLast(file => plainName(file.name) === plain)
}
