import { lowerCaseId } from '../../../shared/basics/random-id'

/** A short id that the model can copy: a letter for the kind of task, the time, and four random places. */
export function newTaskId(letter: string): string {
  const random = lowerCaseId(4)
  return letter + Date.now().toString(36).slice(-4) + random
}
