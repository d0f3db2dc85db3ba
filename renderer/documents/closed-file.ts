/** Nobody can read it: it has a password, is damaged, or too large. The message is for the user, and for the model. */
export class ClosedFile extends Error {
  override name = 'ClosedFile' // it crosses to code that doesn't load the readers
}
