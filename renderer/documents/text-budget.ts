import { translate } from '../../shared/texts/translate'
import { gotOn } from '../kit/threads'
import { ClosedFile } from './closed-file'

/** A page that holds more is in danger. */
const mostCharacters = 20_000_000
/** Reading that takes longer for so many no longer gets on. */
const characterStep = 10_000
let sinceLastStep = 0

/** Counts the text that is read from a document. A small file may stand for gigabytes: one long text in every cell. */
export class TextBudget {
  private characters = 0

  /** Without `enough` all of the text is wanted, and too much of it is a failure. */
  constructor(private readonly enough = Number.POSITIVE_INFINITY) {}

  /** What follows needn't be read. */
  get isSpent(): boolean {
    return this.characters > this.enough
  }

  take(characters: number): void {
    this.characters += characters
    if (this.characters > mostCharacters && !this.isSpent) {
      throw new ClosedFile(translate('文件里的文字太多（超过 2000 万字），无法读取'))
    }
    sinceLastStep += characters
    if (sinceLastStep < characterStep) return
    sinceLastStep = 0
    gotOn()
  }
}
