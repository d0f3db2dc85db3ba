/** Answers by the first click of a double click only: the next question may already stand where the first one was. */
export function byOnePress(answer: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail <= 1) answer()
  }
}
