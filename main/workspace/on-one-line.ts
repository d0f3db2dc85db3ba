/** A name with a line break must not pass for two entries of a list. */
export function onOneLine(name: string): string {
  return name.replaceAll('\n', '\\n').replaceAll('\r', '\\r')
}
