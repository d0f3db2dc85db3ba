/** The first name that is not taken, of those that `nameWith` makes with the endings "", "-2", "-3" and so on. */
export function firstFree(nameWith: (ending: string) => string, isTaken: (name: string) => boolean): string {
  let name = nameWith('')
  for (let count = 2; isTaken(name); count++) name = nameWith(`-${count}`)
  return name
}
