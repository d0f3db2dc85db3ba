/** Something cannot be done on this computer until the user installs a program. */
export class MissingProgram extends Error {
  constructor(readonly program: string) {
    super(`${program} is not installed`)
  }
}
