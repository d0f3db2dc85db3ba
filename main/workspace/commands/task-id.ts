/** A short id that the model can copy: a letter for the kind of task, the time, and four random places. */
export function newTaskId(letter: string): string {
  const random = Math.random().toString(36).slice(2, 6).padEnd(4, '0')
  return letter + Date.now().toString(36).slice(-4) + random
}
