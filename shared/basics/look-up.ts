/**
 * The entry of a table for a name that came from outside: a file's ending, a model's word, a service's code. Asked
 * directly, every table also answers to "constructor" and "toString".
 */
export function lookUp<Entry>(table: Readonly<Record<string, Entry>>, name: string | undefined): Entry | undefined {
  return name !== undefined && Object.hasOwn(table, name) ? table[name] : undefined
}
