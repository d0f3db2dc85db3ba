/** Does it by the first click of a double click only: by the second, something else may already stand there. */
export function byOnePress(act: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail <= 1) act()
  }
}
