/**
 * Follows the fields in a paragraph of a Word file. Each begins with a command, which Word doesn't show; other fields may
 * stand in that: a salutation that goes by the name in a list of customers has such.
 */
export class FieldCommands {
  /** For each field that is open, whether its command still goes on. */
  private open: boolean[] = []

  get areRead(): boolean {
    return this.open.includes(true)
  }

  /** `kind`: what a `w:fldChar` calls itself. */
  pass(kind: string | undefined): void {
    if (kind === 'begin') this.open.push(true)
    else if (this.open.pop() !== undefined && kind === 'separate') this.open.push(false)
  }

  endParagraph(): void {
    this.open = []
  }
}
